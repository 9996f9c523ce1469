import './styles.css'
import { createRoot } from 'react-dom/client'
import { App } from './frame/App.tsx'
import { keepCompositionKeys } from './ui/index.ts'

keepCompositionKeys(window)
createRoot(document.getElementById('root')!, {
  // A page that fails shows so in its place; the error log must hear of it all the same.
  onCaughtError: (error) => reportError(error),
}).render(<App />)
