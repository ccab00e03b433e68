/*
 * Renders a small component under the provider, asks for two languages in quick succession, and
 * checks the drawn text, the page's lang attribute and what a component outside the provider
 * shows.
 */
import { act, render } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, test } from 'vitest';
import { I18nProvider, useT } from './i18n-provider';
import { applyLanguageSetting } from './language';

function Day() {
  const t = useT();
  return <Text>{`${t.language} ${t('time.today')}`}</Text>;
}

test('screens speak a new language as soon as the page has its texts, and the page says which', async () => {
  const { container } = render(
    <I18nProvider>
      <Day />
    </I18nProvider>,
  );
  expect(container.textContent).toBe('en TODAY');
  await act(async () => {
    // Left unawaited so that the second request overtakes it; whichever texts arrive last, the
    // language asked for last has to win.
    const late = applyLanguageSetting('it');
    await applyLanguageSetting('fr');
    await late;
  });
  expect(container.textContent).toBe('fr AUJOURD’HUI');
  expect(document.documentElement.lang).toBe('fr');
  expect(render(<Day />).container.textContent).toBe('en TODAY');
});
