import type { ViewStyle } from 'react-native';
import { barImage, type Look, type WindowLook } from './api';

/** What a page's own elements show before and around the app: shown until the faces have loaded, and if they never do. */
const FALLBACK_FACES = {
  sans: 'system-ui, "Segoe UI", Roboto, "Helvetica Neue", Arial, sans-serif',
  mono: 'ui-monospace, "SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace',
};

/** Our faces have no Japanese, and the system's own would show every title as thin as the text below it. */
const BOLD_JAPANESE = 'Quilvane Japanese Bold';

/**
 * Styles cannot tell keyboard focus from a click, nor reach scroll bars, selected text and what the mouse is over without
 * drawing it again, so the page's sheet does.
 * The focus shows inside a control's edge, since cards cut off what is outside, and in two colours, since controls are
 * filled with the first one.
 * Where the system sets the colours, backgrounds are gone, and with them all that tells what is chosen. Icons alone keep
 * theirs, and a dark one that stood on a filled button would be black on black.
 * In a window as low as that of a page enlarged to 300 %, the list of a sheet would give all its room to the title and the
 * buttons: there it keeps its height, and the sheet scrolls as a whole.
 * Pulled down at its top, a page would reload on phones, without what was typed: Chrome asks the root element about that.
 * Japanese has no blanks to break lines at: browsers would leave the last letter of a word alone on its own line.
 */
const PAGE_STYLES = `
@font-face {
  font-family: "${BOLD_JAPANESE}"; unicode-range: U+3000-30FF, U+3400-9FFF, U+FF00-FFEF;
  src: local("Hiragino Sans W6"), local("Yu Gothic Bold"), local("Noto Sans CJK JP Bold"), local("Noto Sans JP Bold");
}
:root:lang(ja) { word-break: auto-phrase; line-break: strict; }
:root { overscroll-behavior-y: none; background: var(--page-background); accent-color: var(--page-accent); scrollbar-color: var(--page-muted) transparent; }
body { background: var(--page-background); overscroll-behavior: none; }
:focus { outline: none; }
:focus-visible { outline: 2px solid var(--page-accent) !important; outline-offset: -2px; }
[data-press]:focus-visible::after {
  content: ""; position: absolute; inset: 2px; border-radius: inherit; border: 1px solid var(--page-background);
  pointer-events: none;
}
[data-slop]:focus-visible { outline-offset: 3px; }
[data-slop]:focus-visible::after { content: none; }
:where([data-slop]) { border-radius: 4px; }
@media (hover: hover) {
  [data-press="on"]:not([data-slop]):hover::after {
    content: ""; position: absolute; inset: 0; border-radius: inherit; background: var(--page-hover); pointer-events: none;
  }
  [data-press="on"][data-slop]:hover::before { background: var(--page-hover); }
}
[data-slop]::before { content: ""; position: absolute; inset: var(--slop); border-radius: 9px; }
[role="heading"] { hyphens: auto; hyphenate-limit-chars: 16 6 6; }
dialog::backdrop { background: none; }
@media (max-height: 299px) { [data-sheet] > * { flex: none !important; } }
dialog:focus-visible, h1:focus-visible { outline: none !important; }
::selection { background: color-mix(in srgb, var(--page-accent) 32%, transparent); }
input::placeholder, textarea::placeholder { color: var(--placeholderTextColor, var(--page-placeholder)) !important; opacity: 1; }
:placeholder-shown { text-overflow: ellipsis; }
@media (forced-colors: active) {
  [aria-checked="true"]:not([role="switch"]), [aria-pressed="true"], [aria-selected="true"], [aria-current="page"] {
    outline: 2px solid Highlight; outline-offset: -2px;
  }
  svg[fill="none"] > path[stroke]:not([stroke="none"]) { stroke: currentColor; }
  svg[fill="none"] > path[fill]:not([fill="none"]) { fill: currentColor; }
}
`;

export const look: Look = {
  shadow: ({ color, opacity, blur, down }) => ({ boxShadow: `0 ${down}px ${blur}px ${withAlpha(color, opacity)}` }),
  bar: (color, width) => ({ backgroundImage: barImage(color, width) }) as ViewStyle,
  fontFamily: (face, kind) =>
    [face, ...(face.endsWith('Bold') ? [`"${BOLD_JAPANESE}"`] : []), FALLBACK_FACES[kind]].join(', '),
  // Of letters that the browser sets larger, only "ex" knows the size: "em" stays what the style asked for.
  lines: (height) => ({ lineHeight: `max(${height}px, 2.2ex)` }) as object,
  wholeWords: { flexBasis: 'min-content' } as object,
  ownColors: { forcedColorAdjust: 'none' } as object,
  async dressWindow(window) {
    pageSheet();
    const { style } = document.documentElement;
    style.colorScheme = window.scheme;
    style.setProperty('--page-background', window.background);
    style.setProperty('--page-accent', window.accent);
    style.setProperty('--page-muted', window.muted);
    style.setProperty('--page-placeholder', window.placeholder);
    style.setProperty('--page-hover', window.hover);
    browserFrame(window);
  },
};

function withAlpha(color: string, alpha: number): string {
  return `${color}${Math.round(alpha * 255)
    .toString(16)
    .padStart(2, '0')}`;
}

function pageSheet(): void {
  const id = 'quilvane-page';
  if (document.getElementById(id)) return;
  const sheet = document.createElement('style');
  sheet.id = id;
  sheet.textContent = PAGE_STYLES;
  document.head.append(sheet);
}

/** Browsers on phones, and installed pages, colour the bar above the page by this element. */
function browserFrame({ background }: WindowLook): void {
  let meta = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]');
  if (!meta) {
    meta = document.createElement('meta');
    meta.name = 'theme-color';
    document.head.append(meta);
  }
  meta.content = background;
}
