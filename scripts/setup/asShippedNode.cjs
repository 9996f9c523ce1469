// Loaded into npm before it starts. npm leaves out optional packages that don't fit the Node.js on which it runs itself,
// native parts of the build among them; here all packages run on the shipped Node.js.
const [version] = Object.values(require('../../package.json').optionalDependencies)
Object.defineProperty(process, 'version', { value: `v${version}` })
