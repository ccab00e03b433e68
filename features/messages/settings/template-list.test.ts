/*
 * Checks how stored templates and groups become the sections on show: whose wording wins, what is
 * left out, and what happens to the cursor mark.
 */
import { expect, test } from 'vitest';
import { DEFAULT_MESSAGE_TEMPLATES, DEFAULT_TEMPLATE_GROUPS } from '../../../config/message-templates';
import { setLanguage } from '../../../foundation/locale/language';
import { applyTemplate, groupedTemplates } from './template-list';

/**
 * Reduces each section to its group's label followed by its templates' labels, so that the order
 * is compared too.
 */
const outline = (...lists: Parameters<typeof groupedTemplates>) =>
  groupedTemplates(...lists).map(({ group, templates }) => [group.label, ...templates.map(({ label }) => label)]);

test('the words of a template are the operator’s own, or follow the language', () => {
  const templates = [{ id: 'qsl', group: 'common', label: 'Bye' }, ...DEFAULT_MESSAGE_TEMPLATES.slice(1, 2)];
  expect(outline(templates, DEFAULT_TEMPLATE_GROUPS)).toEqual([['Everyday', 'Bye', 'Signal report']]);
  setLanguage('de');
  // The sections are built while German is set, and English is back before the check, so a failure
  // can't leave German to the tests that follow.
  const [section] = groupedTemplates(templates, DEFAULT_TEMPLATE_GROUPS);
  setLanguage('en');
  expect(section?.templates[0]?.label).toBe('Bye');
});

test('templates without words and groups without templates are left out, unless they are to be edited', () => {
  // The first names a group that isn't in the list and lands under "Everyday". The second has only
  // a space for words. The third has no words at all and stays out even with withEmpty.
  const templates = [
    { id: 'mine', group: 'gone', label: 'Mine', text: 'On my way' },
    { id: 'blank', group: 'net', label: 'Blank', text: ' ' },
    { id: 'from a newer version', group: 'net' },
  ];
  const groups = [{ id: 'common' }, { id: 'net', label: 'Round table' }];
  expect(outline(templates, groups)).toEqual([['Everyday', 'Mine']]);
  expect(outline(templates, groups, { withEmpty: true })).toEqual([
    ['Everyday', 'Mine'],
    ['Round table', 'Blank'],
  ]);
});

// The cursor is the index where the first mark stood: "ETA " is 4 characters long, so 4. Without a
// mark it is the text's length, and a second mark stays in the text.
test.each([
  ['ETA {} minutes', 'ETA  minutes', 4],
  ['73', '73', 2],
  ['Checking in from {}', 'Checking in from ', 17],
  ['{} to {}', ' to {}', 0],
])('"%s" becomes "%s"', (text, applied, cursor) => {
  expect(applyTemplate({ text })).toEqual({ text: applied, cursor });
});
