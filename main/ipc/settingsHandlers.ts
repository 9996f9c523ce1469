import type { IpcServices } from './ipcServices.ts'
import { registerTemplateHandlers } from './templateHandlers.ts'

export function registerSettingsHandlers(services: IpcServices): void {
  registerTemplateHandlers(services)
}
