/** No window can open on this machine. The message tells the user why and what to do, and is complete. */
export class WindowsUnavailableError extends Error {
  override readonly name = 'WindowsUnavailableError'
}
