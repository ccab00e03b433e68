/*
 * Multiplies sizes of letters and lines given in pixels, in the two ways they reach the page:
 * rules inserted into style sheets, and style attributes, which an observer watches.
 */
import type { Page } from 'playwright-core';

/** Makes the letters of every page that is opened from now on larger, and nothing else, as browsers can be told to. */
export async function enlargeLetters(page: Page, by: number): Promise<void> {
  await page.addInitScript((by) => {
    // With by as 2, "font-size: 15px; width: 40px" becomes "font-size: 30px; width: 40px".
    const enlarged = (css: string) =>
      css.replace(
        /(font-size: ?|line-height: ?(?:max\()?)([\d.]+)px/g,
        (_, name, size) => `${name}${Number(size) * by}px`,
      );
    const { insertRule } = CSSStyleSheet.prototype;
    CSSStyleSheet.prototype.insertRule = function (rule, index) {
      return insertRule.call(this, enlarged(rule), index);
    };
    const done = new WeakMap<Element, string>();
    const enlarge = (element: Element) => {
      const css = element.getAttribute('style');
      // Setting the attribute calls the observer again. Without the remembered text, 15 would grow
      // to 30, 60 and on without end.
      if (!css || done.get(element) === css || enlarged(css) === css) return;
      element.setAttribute('style', enlarged(css));
      done.set(element, element.getAttribute('style')!);
    };
    new MutationObserver((changes) => {
      for (const { target, addedNodes } of changes) {
        if (target instanceof Element) enlarge(target);
        for (const node of addedNodes) {
          if (!(node instanceof Element)) continue;
          enlarge(node);
          for (const inside of node.querySelectorAll('[style]')) enlarge(inside);
        }
      }
    }).observe(document, { subtree: true, childList: true, attributeFilter: ['style'] });
  }, by);
}
