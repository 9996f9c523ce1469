/**
 * Runs in the page: hands it one object after the other. When one fails, the page goes on without it and without those
 * after it.
 */
export function offerObjects(objects: Record<string, () => unknown>): void {
  try {
    for (const [name, build] of Object.entries(objects))
      Object.defineProperty(globalThis, name, { value: build(), enumerable: true })
  } catch (error) {
    console.error(error)
  }
}
