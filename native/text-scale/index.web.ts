/*
 * Measures two hidden letters to learn how much the browser enlarges text. The first question for
 * a scale lays them out; from then on an observer renews both scales before it tells the watchers.
 */
import type { TextScale } from './api';

const [LARGE, SMALL] = [100, 12];

const watchers = new Set<() => void>();
let hasRulers = false;
let scale = 1;
let smallScale = 1;

/** Browsers tell nobody that they enlarge letters alone, so the page measures some. */
function layRulers(): void {
  const [large, small] = [layLetter(LARGE), layLetter(SMALL)];
  const measure = () => {
    // With a line height of 1 the box is as high as the letter: 150 pixels for 100 give 1.5. A
    // height of 0 counts as 1.
    scale = large.offsetHeight / LARGE || 1;
    // Where the least size is 18 pixels, the small letter gives 18 / 12 = 1.5 while the large one
    // stays at 1.
    smallScale = Math.max(scale, small.offsetHeight / SMALL);
  };
  measure();
  const observer = new ResizeObserver(() => {
    measure();
    for (const onChange of watchers) onChange();
  });
  for (const letter of [large, small]) observer.observe(letter);
  hasRulers = true;
}

function layLetter(size: number): HTMLElement {
  const letter = document.createElement('div');
  letter.ariaHidden = 'true';
  letter.style.cssText = `position: fixed; visibility: hidden; font-size: ${size}px; line-height: 1`;
  letter.textContent = '0';
  document.body.append(letter);
  return letter;
}

export const textScale: TextScale = {
  now() {
    if (!hasRulers) layRulers();
    return scale;
  },
  ofSmallLetters() {
    if (!hasRulers) layRulers();
    return smallScale;
  },
  watch(onChange) {
    watchers.add(onChange);
    return () => watchers.delete(onChange);
  },
  sparesTexts: false,
};
