import { View } from 'react-native';
import { useT } from '../../foundation/i18n-provider';
import type { OnboardingAnswers } from './answers';
import { SwitchRow } from './choices';
import { Eyebrow, StepBody, StepFrame, StepTitle } from './step-kit';

interface InternetStepProps extends Pick<OnboardingAnswers, 'aprsIs' | 'history'> {
  readonly onAprsIs: (aprsIs: boolean) => void;
  readonly onHistory: (history: boolean) => void;
}

export function InternetStep({ aprsIs, history, onAprsIs, onHistory }: InternetStepProps) {
  const t = useT();
  return (
    <StepFrame>
      <Eyebrow>{t('onboarding.step', { n: 2, total: 3 })}</Eyebrow>
      <StepTitle>{t('onboarding.internet.title')}</StepTitle>
      {history !== null && <StepBody>{t('onboarding.internet.body')}</StepBody>}
      <View style={{ gap: 12 }}>
        <SwitchRow
          title={t('onboarding.internet.aprsIs')}
          why={t('onboarding.internet.aprsIsWhy')}
          note={aprsIs ? null : t('onboarding.internet.aprsIsOff')}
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
