/** Where this process finds its data. There is one per process. */
export interface RuntimeContext {
  productName: string
  appDataPath: string
  documentsPath: string
  userDataPath: string
  executablePath: string
  isDevelopment: boolean
  isPackaged: boolean
}
