// The desktop executable. Everything is joined here.
import { createPlatform } from './startup/createPlatform.ts'
import { startUp } from './startup/startUp.ts'

await startUp(createPlatform())
