/** The reply to a writing request: the promised data spread in, or what went wrong. */
export type LegacyIpcResult<Data = unknown> =
  | ({ success: true } & Data)
  | {
      success: false
      error?: string
      errorCode?: string
      errorDetails?: Record<string, unknown> | null
      /** The user closed the dialog that the request had opened. */
      cancelled?: true
    }
