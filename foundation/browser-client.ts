import type { DesktopHostInfo } from './desktop';

const MOST_CHARACTERS = 64;

/** In this order: each browser also names those that it wants to be taken for. */
const BROWSERS: readonly (readonly [sign: RegExp, name: string])[] = [
  [/Edg(?:A|iOS|e)?\/(\d*)/, 'Edge'],
  [/OPR\/(\d*)/, 'Opera'],
  [/SamsungBrowser\/(\d*)/, 'Samsung Internet'],
  [/FxiOS\/(\d*)/, 'Firefox'],
  [/Firefox\/(\d*)/, 'Firefox'],
  [/CriOS\/(\d*)/, 'Chrome'],
  [/Chrome\/(\d*)/, 'Chrome'],
  [/(?=.*Safari\/).*Version\/(\d*)/, 'Safari'],
  [/AppleWebKit\/(\d*)/, 'WebKit'],
];

/** Systems with a version, then those without. */
const SYSTEMS: readonly (readonly [sign: RegExp, name: string])[] = [
  [/(?:iPhone|iPad|iPod).* OS (\d+(?:_\d+)?)/, 'iOS'],
  [/Android (\d+(?:\.\d+)?)/, 'Android'],
  [/Windows/, 'Windows'],
  [/CrOS/, 'ChromeOS'],
  [/Mac OS X|Macintosh/, 'macOS'],
  [/Linux/, 'Linux'],
];

/** "Chrome 126 on Android 14" */
export function describeBrowser(userAgent: string): string {
  const system = named(SYSTEMS, userAgent);
  return shortened(browserOf(userAgent) + (system === null ? '' : ` on ${system}`));
}

/** "Desktop 1.2.0 on linux (Chrome 126)" */
export function describeDesktop({ version, os }: Pick<DesktopHostInfo, 'version' | 'os'>, userAgent: string): string {
  return shortened(`Desktop ${version} on ${os} (${browserOf(userAgent)})`);
}

function browserOf(userAgent: string): string {
  return named(BROWSERS, userAgent) ?? 'an unrecognised browser';
}

function named(known: typeof BROWSERS, userAgent: string): string | null {
  for (const [sign, name] of known) {
    const found = sign.exec(userAgent);
    if (found) return found[1] ? `${name} ${found[1].replace('_', '.')}` : name;
  }
  return null;
}

function shortened(text: string): string {
  return text.length > MOST_CHARACTERS ? `${text.slice(0, MOST_CHARACTERS - 1)}…` : text;
}

const ADDRESS = /[a-z][a-z0-9+.-]*:\/\/[^\s()]+/gi;
const OF_EXTENSION = /^(?:moz-extension|chrome-extension|safari-extension|safari-web-extension|webkit-masked-url):/i;

/** Whether an error comes from an extension of the browser, which runs its scripts inside our page. */
export function fromABrowserExtension(message: string, stack: string): boolean {
  const addresses = `${message}\n${stack}`.match(ADDRESS) ?? [];
  return addresses.length > 0 && addresses.every((address) => OF_EXTENSION.test(address));
}

/** Whatever can be thrown may be anything, also something that fails when it is read. */
export function thrownStack(value: unknown): string {
  try {
    const { stack } = value as { readonly stack?: unknown };
    return typeof stack === 'string' ? stack : '';
  } catch {
    return '';
  }
}
