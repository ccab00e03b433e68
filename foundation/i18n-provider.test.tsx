/*
 * Renders a small component that prints the language and a translation, then switches the language
 * and checks the text and the page's lang attribute.
 */
import { act, render } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, test } from 'vitest';
import { I18nProvider, useT } from './i18n-provider';
import { setLanguage } from './language';

function Day() {
  const t = useT();
  return <Text>{`${t.language} ${t('time.today')}`}</Text>;
}

test('screens speak the new language as soon as it changes, and the page says which', () => {
  const { container } = render(
    <I18nProvider>
      <Day />
    </I18nProvider>,
  );
  expect(container.textContent).toBe('en TODAY');
  act(() => setLanguage('fr'));
  expect(container.textContent).toBe('fr AUJOURD’HUI');
  expect(document.documentElement.lang).toBe('fr');
  // Without a provider, useT answers in English even though French is still the set language.
  expect(render(<Day />).container.textContent).toBe('en TODAY');
});
