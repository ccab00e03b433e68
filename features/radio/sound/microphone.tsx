import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { hasPermission, requestPermission } from '../../../links/sound/audio-modem';
import { appFacts } from '../../../native/app-facts';
import { useAppActive } from '../../../ui';
import { Advice } from '../device-parts';
import { useSystemAdvice } from '../system-advice';

interface Microphone {
  readonly granted: boolean;
  /** Asks the user where they haven't answered yet. */
  readonly ask: () => Promise<boolean>;
}

/** Whether the app may hear the radio. The system's own settings can change that while the app is behind them. */
export function useMicrophone(): Microphone {
  const active = useAppActive();
  const [granted, setGranted] = useState(hasPermission);
  useEffect(() => {
    if (active && hasPermission()) setGranted(true);
  }, [active]);

  async function ask(): Promise<boolean> {
    const answer = hasPermission() || (await requestPermission());
    setGranted(answer);
    return answer;
  }

  return { granted, ask };
}

/** The way to the setting without which nothing is heard. */
export function MicrophoneAdvice() {
  const t = useT();
  const advise = useSystemAdvice('audio.openSettings');
  return (
    <View role="alert">
      <Advice {...advise(t(appFacts.platform === 'ios' ? 'sstv.noMic.ios' : 'sstv.noMic'), 'app')} />
    </View>
  );
}
