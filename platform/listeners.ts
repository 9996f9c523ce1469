/** The listeners of one event, told in the order in which they came. */
export interface Listeners<Args extends unknown[]> {
  /** Gives back the end of the subscription. */
  add(listener: (...args: Args) => void): () => void
  tell(...args: Args): void
}

export function createListeners<Args extends unknown[] = []>(): Listeners<Args> {
  const listeners = new Set<{ listener: (...args: Args) => void }>()
  return {
    add(listener) {
      const entry = { listener }
      listeners.add(entry)
      return () => void listeners.delete(entry)
    },
    tell(...args) {
      for (const { listener } of [...listeners]) listener(...args)
    },
  }
}
