import type { Look, WindowLook } from './api';

/** What a page's own elements show before and around the app: shown until the faces have loaded, and if they never do. */
const FALLBACK_FACES = {
  sans: 'system-ui, "Segoe UI", Roboto, "Helvetica Neue", Arial, sans-serif',
  mono: 'ui-monospace, "SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace',
};

/**
 * Styles cannot tell keyboard focus from a click, nor reach scroll bars, selected text and what the mouse is over without
 * drawing it again, so the page's sheet does.
 * Rows in clipped cards show their focus inside their edge, everything else around it.
 */
const PAGE_STYLES = `
:root { background: var(--page-background); accent-color: var(--page-accent); scrollbar-color: var(--page-muted) transparent; }
body { background: var(--page-background); overscroll-behavior: none; }
:focus { outline: none; }
:focus-visible { outline: 2px solid var(--page-accent) !important; outline-offset: 2px; }
[data-focus="inside"]:focus-visible, input:focus-visible, textarea:focus-visible { outline-offset: -2px; }
@media (hover: hover) {
  [data-press="on"]:not([data-slop]):hover { background-image: linear-gradient(var(--page-hover), var(--page-hover)); }
  [data-press="on"][data-slop]:hover::before { background: var(--page-hover); }
}
[data-slop]::before { content: ""; position: absolute; inset: var(--slop); border-radius: 9px; }
dialog::backdrop { background: none; }
::selection { background: color-mix(in srgb, var(--page-accent) 32%, transparent); }
input::placeholder, textarea::placeholder { opacity: 1; }
`;

export const look: Look = {
  shadow: ({ color, opacity, blur, down }) => ({ boxShadow: `0 ${down}px ${blur}px ${withAlpha(color, opacity)}` }),
  fontFamily: (face, kind) => `${face}, ${FALLBACK_FACES[kind]}`,
  async dressWindow(window) {
    pageSheet();
    const { style } = document.documentElement;
    style.colorScheme = window.scheme;
    style.setProperty('--page-background', window.background);
    style.setProperty('--page-accent', window.accent);
    style.setProperty('--page-muted', window.muted);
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
