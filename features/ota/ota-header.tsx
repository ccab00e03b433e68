/*
 * Puts the tab's title, the switch for showing commands and the way to the settings into the
 * shared page head. Callers override what differs on their page; the way back is passed through
 * untouched.
 */
import { useRouter } from 'expo-router';
import { useT } from '../../foundation/locale/i18n-provider';
import { IconSettings, Touchable, useTheme } from '../../ui';
import { CommandVisibilityToggle } from '../delivery/command-preview';
import { PageHead, type PageHeadProps } from '../radio/page-head';
import { SITE_HOST } from './site/programme-site';

export type OtaHeaderProps = Partial<Pick<PageHeadProps, 'title' | 'subtitle' | 'onBack' | 'backWithin'>>;

/** The head of every page of the on-the-air tab. */
export function OtaHeader({ title, subtitle = SITE_HOST, ...back }: OtaHeaderProps) {
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  // A title left undefined falls back here, and a subtitle in the parameters, so callers may pass
  // an empty object.
  return (
    <PageHead {...back} title={title ?? t('ota.title')} subtitle={subtitle} subtitleStyle={type.data}>
      <CommandVisibilityToggle />
      <Touchable
        role="button"
        aria-label={t('ota.home.settings')}
        hitSlop={8}
        scaleTo={0.9}
        onPress={() => router.push('/settings/ota')}
      >
        <IconSettings size={20} />
      </Touchable>
    </PageHead>
  );
}
