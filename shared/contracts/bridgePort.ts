/** What the platform hands to a bridge inside its page: the way to the main process, and nothing else. */
export interface BridgePort {
  /** Component name to version text. */
  readonly versions: Readonly<Record<string, string>>
  /** Resolves with the handler's reply, rejects with exactly its message. */
  request(name: string, args: unknown[]): Promise<unknown>
  send(message: string, ...args: unknown[]): void
  /** Gives back the end of the subscription. */
  onMessage(message: string, listener: (...args: unknown[]) => void): () => void
}
