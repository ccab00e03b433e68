/*
 * Moves a text out of its paragraph as a translator would, then changes the paragraph.
 */
import { expect, test } from 'vitest';
import { guardMovedNodes } from './moved-nodes';

test('a page whose texts were moved by a translator can still be changed', () => {
  const reports: string[] = [];
  guardMovedNodes(Node, (operation) => reports.push(operation));
  // The first call has marked the prototype, so this one returns early and its report is never
  // used.
  guardMovedNodes(Node, () => reports.push('guarded twice'));
  const [line, translation] = [document.createElement('p'), document.createElement('font')];
  const text = document.createTextNode('Nachrichten');
  line.append(text);
  translation.append(text);

  expect(line.removeChild(text)).toBe(text);
  expect(translation.firstChild).toBe(text);
  const next = document.createElement('i');
  // The text is no longer a child of `line`, so the new node goes to the end instead.
  line.insertBefore(next, text);
  expect(line.lastChild).toBe(next);
  expect(reports).toEqual(['removeChild', 'insertBefore']);

  // Nodes that are still in place take the browser's own way, without a report.
  line.insertBefore(document.createElement('b'), next);
  line.removeChild(next);
  expect(line.innerHTML).toBe('<b></b>');
  expect(reports).toHaveLength(2);
});
