/*
 * Offers a restart of the app as a button that takes two presses, with a caption telling how many
 * live links it costs. The first press arms the button and brings up a way to cancel; the second
 * runs the restart that the caller passed in.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles, Touchable, useTheme, WideButton } from '../../ui';
import { useLiveLinks } from './use-updates';

interface RestartControlsProps {
  /** What calls the restart off. */
  readonly cancel: 'about.restart.cancel' | 'about.desktopUpdate.cancel';
  /** Starts the app anew. It fails where that doesn't come about. */
  readonly restart: () => Promise<void>;
}

/** A restart cuts the links, so it is asked for twice. */
export function RestartControls({ cancel, restart }: RestartControlsProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const links = useLiveLinks();
  const [step, setStep] = useState<'first' | 'armed' | 'under way'>('first');

  async function press() {
    if (step !== 'armed') return setStep('armed');
    setStep('under way');
    // Success changes nothing here, so the button stays busy until the app goes. A failure leads
    // back to the first step, and trying again takes both presses.
    await restart().catch(() => setStep('first'));
  }

  // The confirming label stays on while the restart is under way.
  return (
    <>
      <WideButton
        label={t(step === 'first' ? 'about.restart' : 'about.restart.confirm')}
        tone="main"
        busy={step === 'under way'}
        onPress={() => void press()}
      />
      {step === 'armed' && (
        <Touchable role="button" hitSlop={8} onPress={() => setStep('first')} style={styles.cancel}>
          <Text style={styles.cancelText}>{t(cancel)}</Text>
        </Touchable>
      )}
      <Text style={type.caption}>
        {links === 0 ? t('about.restart.costNone') : t('about.restart.cost', { count: links })}
      </Text>
    </>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  cancel: { alignSelf: 'center' },
  cancelText: { ...type.caption, color: colors.brand700, textDecorationLine: 'underline' },
}));
