/*
 * Asks whether to connect to APRS-IS and whether to bring in recent messages, with switches whose
 * values the parent holds. Where history is null the question isn't put, and both its switch and
 * the introduction are left out.
 */
import { View } from 'react-native';
import { isDesktop } from '../../foundation/desktop';
import { useT } from '../../foundation/locale/i18n-provider';
import { appFacts } from '../../native/app-facts';
import type { OnboardingAnswers } from './answers';
import { SwitchRow } from './choices';
import { StepBody, StepCount, StepFrame, StepTitle } from './step-kit';

interface InternetStepProps extends Pick<OnboardingAnswers, 'aprsIs' | 'history'> {
  readonly onAprsIs: (aprsIs: boolean) => void;
  readonly onHistory: (history: boolean) => void;
}

export function InternetStep({ aprsIs, history, onAprsIs, onHistory }: InternetStepProps) {
  const t = useT();
  // The platform alone doesn't tell a page in a browser, because the desktop app can count as web
  // too.
  const isPage = appFacts.platform === 'web' && !isDesktop();
  // In a page the note is there whichever way the switch stands. Elsewhere it appears only once
  // APRS-IS is switched off.
  const aprsIsNote = isPage ? t('onboarding.internet.aprsIsNoWeb') : aprsIs ? null : t('onboarding.internet.aprsIsOff');
  return (
    <StepFrame>
      <StepCount step="internet" />
      <StepTitle>{t('onboarding.internet.title')}</StepTitle>
      {history !== null && <StepBody>{t('onboarding.internet.body')}</StepBody>}
      <View style={{ gap: 12 }}>
        <SwitchRow
          title={t('onboarding.internet.aprsIs')}
          why={t('onboarding.internet.aprsIsWhy')}
          note={aprsIsNote}
          value={aprsIs}
          onChange={onAprsIs}
        />
        {history !== null && (
          <SwitchRow
            title={t('onboarding.internet.history')}
            why={t('onboarding.internet.historyWhy')}
            note={history ? null : t('onboarding.internet.historyOff')}
            value={history}
            onChange={onHistory}
          />
        )}
      </View>
    </StepFrame>
  );
}
