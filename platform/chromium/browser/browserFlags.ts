const UNWANTED_FEATURES = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'GlobalMediaControls',
  'DialMediaRouteProvider',
  // Edge signs its user in to every fresh profile, and asks whether to sync it.
  'msImplicitSignin',
  'msForceBrowserSignIn',
]

/**
 * The browser is the user's own, so its habits are switched off: nothing that it does for itself may show in the
 * application, and nothing of it may reach the network.
 */
export function buildBrowserFlags({
  profileFolder,
  headless,
  isRoot,
}: {
  profileFolder: string
  headless: boolean
  isRoot: boolean
}): string[] {
  return [
    `--user-data-dir=${profileFolder}`,
    '--lang=zh-CN',
    '--no-first-run',
    '--no-default-browser-check',
    '--no-service-autorun',
    '--no-pings',
    '--disable-background-networking',
    '--disable-breakpad',
    '--disable-client-side-phishing-detection',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-domain-reliability',
    '--disable-search-engine-choice-screen',
    '--disable-sync',
    '--hide-crash-restore-bubble',
    `--disable-features=${UNWANTED_FEATURES.join()}`,
    // Keeps the browser from asking for the system's key ring: nothing is stored that needs it.
    '--password-store=basic',
    '--use-mock-keychain',
    // Dialogs lie over a page as a frame of another origin: it must have a process of its own.
    '--site-per-process',
    // Every address of ours is answered before it reaches the network; all others end here.
    '--host-resolver-rules=MAP * ~NOTFOUND',
    // On Windows a browser would start itself anew, out of our reach, when the application runs with an
    // administrator's rights or in the mode for older programs.
    '--do-not-de-elevate',
    '--edge-skip-compat-layer-relaunch',
    // Without it the browser warns above every page of the flags that it is started with.
    '--test-type',
    ...(headless ? ['--headless', '--hide-scrollbars', '--mute-audio'] : []),
    // Root has no sandbox.
    ...(isRoot ? ['--no-sandbox'] : []),
  ]
}

const REFUSED = 2

export const PROFILE_PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  profile: {
    password_manager_enabled: false,
    exit_type: 'Normal',
    default_content_setting_values: { notifications: REFUSED, geolocation: REFUSED, popups: REFUSED },
  },
  browser: { enable_spellchecking: false, has_seen_welcome_page: true },
  search: { suggest_enabled: false },
  safebrowsing: { enabled: false },
  // Calls between browsers know their own way into the network, past everything that answers for it here.
  webrtc: { ip_handling_policy: 'disable_non_proxied_udp' },
  intl: { accept_languages: 'zh-CN,zh' },
} as const

type Preferences = { readonly [key: string]: unknown }

/** Preferences of a single browser go over the common ones, branch by branch. */
export function mergePreferences(common: Preferences, own: Preferences): Record<string, unknown> {
  const merged: Record<string, unknown> = { ...common }
  for (const [key, value] of Object.entries(own)) {
    const branch = common[key]
    merged[key] = isBranch(branch) && isBranch(value) ? mergePreferences(branch, value) : value
  }
  return merged
}

function isBranch(value: unknown): value is Preferences {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
