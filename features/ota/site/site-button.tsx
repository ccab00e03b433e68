/*
 * Draws an outlined button that passes its address through withReferral and opens the result with
 * openExternal; the press handler returns at once and does not wait for the opening.
 */
import { useT } from '../../../foundation/locale/i18n-provider';
import { IconExternal, openExternal, useTheme } from '../../../ui';
import { withReferral } from '../../support/external-lookups';
import { OtaOutlineButton } from '../kit';

/** Leads to an op's page on the programme's site. */
export function SiteButton({ url }: { readonly url: string }) {
  const { colors } = useTheme();
  const t = useT();
  return (
    <OtaOutlineButton
      label={t('otaHost.link.quorvik')}
      icon={<IconExternal size={14} color={colors.text} />}
      onPress={() => void openExternal(withReferral(url))}
    />
  );
}
