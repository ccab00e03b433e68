import { useEffect, useState } from 'react';
import { useT } from '../foundation/locale/i18n-provider';
import { checkBrowser, onAppleMobile } from '../native/browser-support';
import type { BrowserSupport } from '../native/browser-support/api';
import { Notice, NoticeFact, NoticeHeading, NoticeText } from './full-page';

/** Whether this browser can keep the station's data; "checking" for a moment after the start. */
export function useBrowserSupport(): BrowserSupport | { readonly state: 'checking' } {
  const [support, setSupport] = useState<BrowserSupport | null>(null);
  useEffect(() => {
    void checkBrowser().then(setSupport);
  }, []);
  return support ?? { state: 'checking' };
}

/** In place of the app, as in the private windows of some browsers. */
export function StorageRefused({ insecure }: { readonly insecure: boolean }) {
  const t = useT();
  return (
    <Notice width={480}>
      <NoticeHeading>{t('oldBrowser.refused')}</NoticeHeading>
      <NoticeText>{t(insecure ? 'oldBrowser.refused.insecure' : 'oldBrowser.refused.detail')}</NoticeText>
    </Notice>
  );
}

/** In place of the app. */
export function OldBrowserPage({ missing }: { readonly missing: 'private-files' | 'file-access' }) {
  const t = useT();
  return (
    <Notice width={480}>
      <NoticeHeading>{t('oldBrowser.title')}</NoticeHeading>
      <NoticeText>{t('oldBrowser.body')}</NoticeText>
      <NoticeText>{t('oldBrowser.needs')}</NoticeText>
      {onAppleMobile() && <NoticeText>{t('oldBrowser.appleMobile')}</NoticeText>}
      <NoticeFact>
        {t(missing === 'private-files' ? 'oldBrowser.missing.privateFiles' : 'oldBrowser.missing.fileAccess')}
      </NoticeFact>
    </Notice>
  );
}
