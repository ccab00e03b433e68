/*
 * Tells the user about battery optimization in the first run, and ends with one of two lines: that
 * the app is exempt already, or that it will ask.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { backgroundLink } from '../../engine/background/background-link';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles, useTheme } from '../../ui';
import { StepBody, StepFrame, StepTitle } from './step-kit';

export function BatteryStep() {
  const styles = useStyles();
  const { type, stateColors } = useTheme();
  const t = useT();
  // Read once, when the step mounts: what the user changes in the system settings meanwhile shows
  // only after the next mount. Whatever isn't exactly true counts as not exempt.
  const [allowed] = useState(() => backgroundLink.isIgnoringBatteryOptimizations() === true);
  return (
    <StepFrame>
      <StepTitle>{t('onboarding.battery.title')}</StepTitle>
      <StepBody>{t('onboarding.battery.body')}</StepBody>
      <Text style={type.body}>{t('onboarding.battery.detail')}</Text>
      {allowed ? (
        <Text style={[type.bodyStrong, styles.state, { color: stateColors.delivered }]}>
          {t('onboarding.battery.already')}
        </Text>
      ) : (
        <Text style={[type.caption, styles.state]}>{t('onboarding.battery.willAsk')}</Text>
      )}
    </StepFrame>
  );
}

const useStyles = makeStyles(() => ({ state: { marginTop: 16 } }));
