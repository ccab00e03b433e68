/*
 * Shows the settings row for running in the background, with a status line, a switch on phones and
 * a warning mark when beacons would stop. The values come from the engine through hooks, so the
 * row follows its changes. The switch asks the engine for the change and doesn't keep a value of
 * its own; pressing the row opens the page with the details.
 */
import type { Href } from 'expo-router';
import type { AppEngine } from '../../../engine/app-engine';
import { backgroundLink } from '../../../engine/background/background-link';
import { useEngineValue } from '../../../engine/use-engine';
import { isDesktop } from '../../../foundation/desktop';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { appFacts } from '../../../native/app-facts';
import { NavRow } from '../../../ui';
import { stopsWhenLocked } from './beaconing';

interface BackgroundRowProps {
  readonly selected: boolean;
  readonly openRow: (href: Href) => void;
}

/** Whether the station goes on while nobody looks at it. Only phones leave that to the user. */
export function BackgroundRow({ selected, openRow }: BackgroundRowProps) {
  const t = useT();
  const { platform } = appFacts;
  const isPhone = platform !== 'web';
  const value = useEngineValue((engine) => engine.backgroundRunning);
  // Two cases warn: beaconing is on while background running is off, or the phone's lock would
  // stop the beacons although background running may be on.
  const beaconWillStop = useEngineValue(
    (engine) => (!engine.backgroundRunning && engine.config.beaconing) || stopsWhenLocked(engine),
  );
  const setBackgroundRunning = useEngineValue((engine) => engine.setBackgroundRunning);
  return (
    <NavRow
      title={t('radio.background')}
      status={t(useEngineValue(backgroundStatus))}
      statusLines={2}
      attention={isPhone && beaconWillStop}
      toggle={
        isPhone
          ? {
              value,
              disabled: !backgroundLink.isBackgroundLinkAvailable,
              onChange: (on) => detached('radio.setBackgroundRunning', setBackgroundRunning(on)),
            }
          : undefined
      }
      selected={selected}
      onPress={() => openRow('/radio/background')}
    />
  );
}

/**
 * The first match wins, so the order matters. An Android app without the background link says so
 * even if the setting is on, and iOS is answered before the link's error is looked at.
 */
function backgroundStatus({ backgroundRunning, backgroundLinkError }: AppEngine): MessageKey {
  const { platform } = appFacts;
  if (isDesktop()) return 'radio.background.desktop';
  if (platform === 'web') return 'radio.background.web';
  if (platform === 'android' && !backgroundLink.isBackgroundLinkAvailable) return 'radio.background.needsApk';
  if (!backgroundRunning) return 'radio.background.off';
  if (platform === 'ios') return 'radio.background.onIos';
  return backgroundLinkError === null ? 'radio.background.on' : 'radio.background.heldOpenFailed';
}
