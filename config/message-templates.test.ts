import { describe, expect, test } from 'vitest';
import { en } from '../i18n/en';
import {
  addTemplate,
  asMessageTemplates,
  asTemplateGroups,
  BUILT_IN_GROUPS,
  BUILT_IN_TEMPLATES,
  DEFAULT_MESSAGE_TEMPLATES,
  DEFAULT_TEMPLATE_GROUPS,
  deleteGroup,
  editTemplate,
  isEdited,
  moveGroup,
  moveTemplate,
  placeCursorMarker,
  regroupTemplate,
  restoreOriginal,
  shownGroup,
} from './message-templates';

const ids = (list: readonly { readonly id: string }[]) => list.map(({ id }) => id).join(' ');
const own = (id: string, group: string) => ({ id, group, label: id, text: id });

test('every built-in template and group has its wording', () => {
  const templateKeys = BUILT_IN_TEMPLATES.flatMap(({ id }) => [`templates.${id}`, `templates.text.${id}`]);
  const keys = [...templateKeys, ...BUILT_IN_GROUPS.map((id) => `templates.group.${id}`)];
  expect(keys.filter((key) => !Object.hasOwn(en, key))).toEqual([]);
});

test('a stored list keeps what a newer version put there, and cuts what is too long', () => {
  const stored = [
    { id: 'of-a-newer-version', group: 'common', colour: 'red' },
    { id: 't1', group: 'common', label: 'L'.repeat(50), text: 'T'.repeat(250) },
    { id: 't1', group: 'net' },
    { id: 't2' },
    { id: '', group: 'net' },
  ];
  expect(asMessageTemplates(stored)).toEqual([
    { id: 'of-a-newer-version', group: 'common' },
    { id: 't1', group: 'common', label: 'L'.repeat(40), text: 'T'.repeat(200) },
  ]);
  expect(asMessageTemplates([])).toEqual([]);
  expect(asMessageTemplates('none')).toBe(DEFAULT_MESSAGE_TEMPLATES);
  expect(asMessageTemplates(Array.from({ length: 70 }, (_, place) => own(`t${place}`, 'net')))).toHaveLength(60);

  expect(asTemplateGroups([{ id: 'g1', label: 'G'.repeat(35) }, { id: 'later' }])).toEqual([
    { id: 'g1', label: 'G'.repeat(30) },
    { id: 'later' },
  ]);
  expect(asTemplateGroups([{ id: 'later' }])).toBe(DEFAULT_TEMPLATE_GROUPS);
});

test('an edited built-in template gets its own wording back', () => {
  const edited = editTemplate(DEFAULT_MESSAGE_TEMPLATES, 'qsl', { text: 'Copied' });
  expect(edited[0]).toEqual({ id: 'qsl', group: 'common', text: 'Copied' });
  expect(isEdited(edited[0]!)).toBe(true);
  expect(restoreOriginal(edited, 'qsl')).toEqual(DEFAULT_MESSAGE_TEMPLATES);
});

test('two templates of the same moment have different ids', () => {
  const first = addTemplate([], 'net', 1000);
  const second = addTemplate(first.templates, 'net', 1000);
  expect([first.id, second.id]).toEqual(['trs', 'trsx']);
});

describe('moving', () => {
  const groups = [{ id: 'later' }, { id: 'common' }, { id: 'mine', label: 'Mine' }];
  const templates = [
    own('a', 'common'),
    { id: 'hidden', group: 'common' },
    own('b', 'mine'),
    own('c', 'gone'),
    own('d', 'mine'),
  ];

  test('goes past what shows elsewhere or not at all, and stops at the ends', () => {
    expect(shownGroup(templates[3]!, groups)).toBe('common');
    expect(ids(moveTemplate(templates, groups, 'c', -1))).toBe('c hidden b a d');
    expect(moveTemplate(templates, groups, 'c', 1)).toBe(templates);
    expect(ids(regroupTemplate(templates, 'a', 'mine'))).toBe('hidden b c d a');
    expect(moveGroup(groups, 'common', -1)).toBe(groups);
    expect(ids(moveGroup(groups, 'mine', -1))).toBe('later mine common');
  });

  test('the templates of a deleted group go to the end of the first one left, which can’t be deleted itself', () => {
    const left = deleteGroup(groups, templates, 'common');
    expect(ids(left.templates)).toBe('b d a hidden c');
    expect(left.templates.map(({ group }) => group)).toEqual(['mine', 'mine', 'mine', 'mine', 'mine']);
    expect(deleteGroup(left.groups, left.templates, 'mine')).toEqual(left);
  });
});

test.each([
  ['to the end', 'ETA {} minutes', 14, 14, 'ETA  minutes{}'],
  ['over a word, backwards', 'ETA {} minutes', 14, 7, 'ETA  {}'],
  ['into a text of full length', 'x'.repeat(200), 0, 0, `{}${'x'.repeat(198)}`],
  ['outside the text', 'QSY', -5, 99, '{}'],
])('puts the cursor marker %s', (_, text, start, end, result) =>
  expect(placeCursorMarker(text, { start, end })).toBe(result),
);
