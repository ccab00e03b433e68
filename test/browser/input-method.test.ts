/*
 * Enters text as an input method does, with compositions that change until they settle. The page
 * built from PAGE has four fields with different handling of text, and each shows the value in its
 * React state as the title of the element around it. For each entry of TYPED, both the field and
 * that title must end up as what is meant.
 */
import { expect, onTestFinished, test } from 'vitest';
import { openBrowser } from './browser';
import { serveModules } from './module-page';

const PAGE = `
  import { createElement, useState } from 'react';
  import { createRoot } from 'react-dom/client';
  import { TextInput } from 'react-native';
  import { typedDigits } from './foundation/in-ascii';
  import { textField } from './native/text-field';

  const FIELDS = {
    callsign: textField.capitals,
    port: (type) => ({ inputMode: 'numeric', onChangeText: (typed) => type(typedDigits(typed, 5)) }),
    server: (type) => ({ ...textField.ascii, onChangeText: type }),
    message: (type) => ({ onChangeText: type }),
  };
  function Field({ name }) {
    const [value, type] = useState('');
    const field = createElement(TextInput, { 'aria-label': name, value, ...FIELDS[name](type) });
    return createElement('div', { title: value }, field);
  }
  const fields = Object.keys(FIELDS).map((name) => createElement(Field, { key: name, name }));
  createRoot(document.body.appendChild(document.createElement('div'))).render(fields);
`;

/** What is typed, as a Japanese input method shows it on the way, and as it settles it. */
const TYPED = [
  {
    field: 'callsign',
    shown: ['ｊ', 'じゃ', 'じゃ１ｙ', 'ｊａ１ｙｒｌ−９'],
    settled: 'ｊａ１ｙｒｌ−９',
    meant: 'JA1YRL-9',
  },
  { field: 'callsign', shown: ['n', 'n1', 'n1call'], settled: 'n1call', meant: 'N1CALL' },
  { field: 'callsign', shown: ['と', 'とう'], settled: '東京', meant: '東京' },
  { field: 'port', shown: ['１', '１４', '１４５'], settled: '１４５８０', meant: '14580' },
  { field: 'server', shown: ['ｔ', 'ｔ２．'], settled: 'ｔ２．ｎｅｔ', meant: 't2.net' },
  { field: 'message', shown: ['ｊ', 'じゃ'], settled: 'ＪＡ、１', meant: 'ＪＡ、１' },
];

test('what an input method composes stands in its field once, and in the letters that the field is for', async () => {
  const [browser, served] = await Promise.all([openBrowser(), serveModules(PAGE)]);
  onTestFinished(async () => {
    await browser.close();
    served.stop();
  });
  const page = await browser.newPage();
  const inputMethod = await page.context().newCDPSession(page);
  await page.goto(served.address);
  for (const { field, shown, settled, meant } of TYPED) {
    const box = page.getByRole('textbox', { name: field });
    // The callsign field has several turns, and text left from one would stand before the next.
    await box.fill('');
    await box.focus();
    for (const text of shown) {
      // Each composition replaces the one before it: after 'ｊ', sending 'じゃ' leaves 'じゃ' and not
      // both.
      await inputMethod.send('Input.imeSetComposition', {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      });
      // Nothing may be converted yet: 'n1' stays in small letters here, and capitals come when the
      // text settles.
      expect(await box.inputValue()).toBe(text);
    }
    // This ends the composition and puts the settled text in its place. '１４５８０' becomes 14580 in
    // the port field, while the message field keeps its wide letters.
    await inputMethod.send('Input.insertText', { text: settled });
    expect(await box.inputValue()).toBe(meant);
    // The state is checked too, since a field can show the right text while its owner holds
    // another.
    expect(await box.locator('..').getAttribute('title')).toBe(meant);
  }
});
