import type { TextScale } from './api';

const RULER_HEIGHT = 100;

const watchers = new Set<() => void>();
let ruler: HTMLElement | null = null;
let scale = 1;

/** Browsers tell nobody that they enlarge letters alone, so the page measures one. */
function layRuler(): void {
  const letter = document.createElement('div');
  letter.ariaHidden = 'true';
  letter.style.cssText = `position: fixed; visibility: hidden; font-size: ${RULER_HEIGHT}px; line-height: 1`;
  letter.textContent = '0';
  document.body.append(letter);
  const measure = () => {
    scale = letter.offsetHeight / RULER_HEIGHT || 1;
  };
  measure();
  new ResizeObserver(() => {
    measure();
    for (const onChange of watchers) onChange();
  }).observe(letter);
  ruler = letter;
}

export const textScale: TextScale = {
  now() {
    if (!ruler) layRuler();
    return scale;
  },
  watch(onChange) {
    watchers.add(onChange);
    return () => watchers.delete(onChange);
  },
  sparesTexts: false,
};
