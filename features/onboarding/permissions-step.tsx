/*
 * Shows which permissions will be asked for and why, and below them a switch for usage data. The
 * rows are worked out on each render from the platform, the desktop host and the nearby flag, and
 * their number chooses the introduction. The step keeps no state: the switch shows the answer it
 * is given and reports a change to its parent.
 */
import { Text, View } from 'react-native';
import { isDesktop } from '../../foundation/desktop';
import { useT } from '../../foundation/locale/i18n-provider';
import { analyticsDefaultsToOn } from '../../foundation/reports/analytics';
import { appFacts } from '../../native/app-facts';
import { makeStyles, useTheme } from '../../ui';
import type { OnboardingAnswers } from './answers';
import { SwitchRow } from './choices';
import { permissionRows, permissionsSentence } from './permission-rows';
import { StepBody, StepCount, StepFrame, StepTitle } from './step-kit';

/**
 * The type of usageData is taken from the answers, so it follows them, including null, which hides
 * the switch.
 */
interface PermissionsStepProps extends Pick<OnboardingAnswers, 'usageData'> {
  readonly onUsageData: (usageData: boolean) => void;
  /** A Bluetooth radio may have to be found. */
  readonly nearby: boolean;
}

/** Only explains. The system asks when the user goes on. */
export function PermissionsStep({ usageData, onUsageData, nearby }: PermissionsStepProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const desktop = isDesktop();
  // The same desktop value goes to the rows and to the sentence, so the two can't disagree.
  const rows = permissionRows({ platform: appFacts.platform, desktop, nearby });
  // The switch is left out for null but stays for false, so someone who turned it off can turn it
  // on again. Its note appears only where usage data is not on by default.
  return (
    <StepFrame>
      <StepCount step="permissions" />
      <StepTitle>{t('onboarding.permissions.title')}</StepTitle>
      <StepBody>{t(permissionsSentence(rows.length, desktop))}</StepBody>
      <View role="list" style={styles.list}>
        {rows.map(({ name, reason }) => (
          <View key={name} role="listitem" style={styles.row}>
            <View style={styles.dot} />
            <View style={styles.words}>
              <Text style={type.bodyStrong}>{t(name)}</Text>
              <Text style={type.caption}>{t(reason)}</Text>
            </View>
          </View>
        ))}
      </View>
      {usageData !== null && (
        <>
          <Text style={[type.sectionLabel, styles.label]}>{t('onboarding.permissions.notAPermission')}</Text>
          <SwitchRow
            title={t('onboarding.permissions.usage')}
            why={t('onboarding.permissions.usageWhy')}
            note={analyticsDefaultsToOn() ? null : t('onboarding.permissions.usageOffNote')}
            value={usageData}
            onChange={onUsageData}
          />
        </>
      )}
    </StepFrame>
  );
}

/**
 * The list draws its top line and each row its bottom one, so neighbouring rows share a single
 * line.
 */
const useStyles = makeStyles(({ colors }) => ({
  list: { borderTopWidth: 1, borderTopColor: colors.dividerSoft },
  row: {
    flexDirection: 'row',
    gap: 12,
    paddingVertical: 12,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  dot: { width: 8, height: 8, marginTop: 6, borderRadius: 4, backgroundColor: colors.brand500 },
  words: { flex: 1 },
  label: { marginTop: 16, marginBottom: 8 },
}));
