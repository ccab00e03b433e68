/**
 * Screens as reports name them: by the pattern of their route, so that no callsign and no message id leaves the station.
 */
interface NamedRoute {
  readonly path: string;
  /**
   * In English whatever the app's language is; a route that is not listed repeats its path here.
   */
  readonly title: string;
}

/** The steps of the first run. Statistics know them by their numbers, which stay when steps come, go or move. */
const STEPS = {
  welcome: { number: 1, title: 'Welcome' },
  how: { number: 12, title: 'How it works' },
  showcase: { number: 13, title: 'What you can do' },
  radio: { number: 14, title: 'Your radio' },
  identity: { number: 5, title: 'Station identity' },
  position: { number: 16, title: 'Position' },
  internet: { number: 15, title: 'Internet' },
  permissions: { number: 7, title: 'Permissions' },
  battery: { number: 9, title: 'Battery' },
} as const;

export type OnboardingStep = keyof typeof STEPS;

/**
 * In the order in which the steps are written above, not that of their numbers: 'how' has number
 * 12 and comes second. Moving an entry moves the step.
 */
export const ONBOARDING_STEPS = Object.keys(STEPS) as readonly OnboardingStep[];

/** "12-how" */
export function onboardingSlug(step: OnboardingStep): string {
  // Both halves end up in the step's route and so in reports: renaming a key changes them even if
  // its number stays.
  return `${STEPS[step].number}-${step}`;
}

export function onboardingPath(step: OnboardingStep): string {
  // The route table builds its entries with this too, so a step's path and its entry there are the
  // same text.
  return `/onboarding/${onboardingSlug(step)}`;
}

/** Tried in this order. A part that begins with ":" stands for any one. */
const ROUTES: readonly (readonly [path: string, title: string])[] = [
  ['/', 'Threads'],
  ['/onboarding', 'Onboarding'],
  ...ONBOARDING_STEPS.map((step) => [onboardingPath(step), `Onboarding — ${STEPS[step].title}`] as const),
  ['/heard', 'Heard'],
  ['/map', 'Map'],
  ['/packets', 'Packet log'],
  ['/packet-log', 'Packet log jump'],
  ['/services', 'Services'],
  ['/dashboard', 'Dashboard'],
  ['/about', 'About'],
  ['/whats-new', 'What’s new'],
  ['/feedback', 'Feedback'],
  ['/account/verify', 'Account sign-in link'],
  ['/archived', 'Archived threads'],
  ['/waiting', 'Waiting to be heard'],
  ['/compose', 'Compose'],
  ['/groups', 'Groups'],
  ['/grid', 'Grid square'],
  ['/grid-map', 'Grid square map'],
  ['/iss-pass', 'ISS pass'],
  ['/igate', 'IGate'],
  ['/digipeater', 'Digipeater'],
  ['/is-filter', 'APRS-IS filter'],
  ['/ota', 'Quorvik'],
  ['/search', 'Search'],
  ['/whois', 'Whois'],
  ['/qrx', 'QRX'],
  ['/winlink', 'Winlink'],
  ['/repeat', 'REPEAT'],
  ['/wxnow', 'WXNOW'],
  ['/spots', 'Activation spots'],
  ['/message/:id', 'Message'],
  ['/net/:group', 'Net'],
  ['/object/:name', 'Object'],
  ['/ota-host/:callsign', 'OTA host'],
  ['/ota-ops', 'OTA ops'],
  ['/ota-ops/:key', 'OTA op'],
  ['/packet/:id', 'Packet'],
  ['/packet-composer', 'Packet composer'],
  ['/packet-composer/:id', 'Packet composer editor'],
  ['/radio', 'Radio'],
  ['/radio/background', 'Run in the background'],
  ['/radio/channel/:id', 'Channel'],
  ['/radio/beacon/:id', 'Beacon profile'],
  ['/radio/kiss-server', 'KISS server'],
  ['/service/:id', 'Service'],
  ['/settings', 'Settings'],
  ['/settings/account', 'Account'],
  ['/settings/sync', 'Settings sync'],
  ['/settings/backup', 'Backup'],
  ['/settings/blocked', 'Blocked stations'],
  ['/settings/deviceids', 'Device IDs'],
  ['/settings/display', 'Display'],
  ['/settings/language', 'Language'],
  ['/settings/mapcache', 'Map storage'],
  ['/settings/messages', 'Message settings'],
  ['/settings/message-groups', 'Group messages'],
  ['/settings/message-group/:name', 'Group message settings'],
  ['/settings/mobile-alerts', 'Mobile alert settings'],
  ['/settings/offlinemaps', 'Offline maps'],
  ['/settings/ota', 'Quorvik settings'],
  ['/settings/packetlog', 'Packet log settings'],
  ['/settings/queries', 'Station queries'],
  ['/settings/services', 'Service directory'],
  ['/settings/templates', 'Message templates'],
  ['/station/:callsign', 'Station'],
  ['/thread/:id', 'Thread'],
  ['/track/:callsign', 'Track export'],
  ['/world/:id', 'World station'],
];

/**
 * Reduces a route to what a report may hold. '/station/DL1ABC' has two parts, fits
 * '/station/:callsign' and comes back as that pattern with the title 'Station'.
 */
export function scrubRoute(route: string): NamedRoute {
  const parts = partsOf(route);
  // The first fit wins, so a fixed path has to stand before a pattern of the same length that
  // would accept it too.
  const known = ROUTES.find(([path]) => matches(partsOf(path), parts));
  if (known) return { path: known[0], title: known[1] };
  const path = `/${parts[0]}${parts.length > 1 ? '/*' : ''}`;
  return { path, title: path };
}

function partsOf(path: string): readonly string[] {
  // Dropping empty parts makes leading, trailing and doubled slashes meaningless: '/map/' and
  // '/map' both give ['map'], and '/' gives an empty list.
  return path.split('/').filter((part) => part !== '');
}

function matches(pattern: readonly string[], parts: readonly string[]): boolean {
  // The lengths have to be compared as well, since every() looks only at the parts of the pattern.
  // Without that, '/ota-ops' would accept '/ota-ops/x', and '/', which has no parts, would accept
  // any route.
  return pattern.length === parts.length && pattern.every((part, i) => part.startsWith(':') || part === parts[i]);
}
