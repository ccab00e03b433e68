/*
 * Checks that the translated words of the built-in services keep up with their manifests, and that
 * translating a service changes what people read but not what goes on the air.
 */
import { afterEach, expect, test } from 'vitest';
import { LANGUAGE_CODES, serviceText, setLanguage } from '../../foundation/locale/language';
import { catalogs } from '../../i18n/catalogs';
import { BUILT_IN_SERVICES } from './built-in';
import { initialValues, renderCommand } from './command-text';
import type { ServiceManifest } from './manifest';
import { reworded, wordsOf } from './service-words';

// The chosen language outlives a test, so it is put back for the next one.
afterEach(() => setLanguage('en'));

test.each(LANGUAGE_CODES)('%s translates what services say, and nothing that they no longer do', (language) => {
  const said = wordsOf(BUILT_IN_SERVICES);
  const translated = Object.keys(catalogs.get(language)!.services);
  // Fails on leftovers: a translation whose source text no service uses any more.
  expect(translated.filter((text) => !said.has(text))).toEqual([]);
  // Some gaps are allowed: of 200 texts, more than 180 must be translated. English is exempt,
  // being the language of the source texts.
  if (language !== 'en') expect(translated.length).toBeGreaterThan(said.size * 0.9);
});

test('a service speaks the language of its user and is sent the same', () => {
  setLanguage('de');
  const inGerman = BUILT_IN_SERVICES.map((service) => reworded(service, (text) => serviceText('de', text)));
  const mail = inGerman.find(({ id }) => id === 'mail')!;
  expect(mail).toMatchObject({
    name: 'MAIL-Postfach',
    commands: [{ label: 'Nachricht hinterlassen' }, {}, {}, {}, {}, {}],
  });
  expect(renderCommand(mail.commands[0]!, {}).errors[0]?.message).toBe('Rufzeichen fehlt.');

  // Renders each command with its initial values and keeps only the text to be sent, so a label
  // that leaked into a message would show up as a difference.
  const sent = (services: readonly ServiceManifest[]) =>
    services.flatMap(({ commands }) => commands.map((command) => renderCommand(command, initialValues(command)).text));
  expect(sent(inGerman)).toEqual(sent(BUILT_IN_SERVICES));
  // Every plain object inherits `constructor`, so a careless lookup would return a function here
  // and not the text.
  expect(serviceText('de', 'constructor')).toBe('constructor');
});
