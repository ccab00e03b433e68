import { screenReader } from '../screen-reader';
import type { PageTitle } from './api';

/** By then a screen has its heading, and whatever wants the focus on it has taken it. */
const SETTLES_MS = 300;

let appName: string | null = null;

export const pageTitle: PageTitle = {
  followScreen() {
    const opening = appName === null;
    appName ??= document.title;
    const timer = setTimeout(() => {
      const heading = headingInFront();
      nameAfter(heading);
      // A page that has just been loaded is read from its beginning.
      if (heading && !opening) leadTo(heading, heading.textContent);
    }, SETTLES_MS);
    return () => clearTimeout(timer);
  },
  renameScreen: () => nameAfter(headingInFront()),
};

function nameAfter(heading: HTMLElement | undefined): void {
  const name = heading?.textContent ?? '';
  document.title = name === '' ? appName! : `${name} · ${appName}`;
}

/**
 * That of the page, or of the list beside it while no page is open. What lies below a screen isn't drawn, but the tabs
 * behind the open one are.
 */
function headingInFront(): HTMLElement | undefined {
  const headings = [...document.querySelectorAll<HTMLElement>('#root h1')];
  const shown = headings.filter((heading) => heading.offsetParent && !heading.closest('[aria-hidden="true"]'));
  return shown.find((heading) => heading.closest('main')) ?? shown[0];
}

function leadTo(heading: HTMLElement, name: string): void {
  const focused = document.activeElement;
  if (focused === document.body) {
    heading.tabIndex = -1;
    heading.focus({ preventScroll: true });
  } else if (!heading.closest('main')?.contains(focused)) {
    screenReader.announce(name);
  }
}
