/*
 * Shows the volume stepper and, on a computer, the choice of output for the speaker. Each change
 * takes two ways at once: to the SSTV service, so that it is heard, and to the settings, so that
 * it is kept. Neither waits for the other, and the rows draw their values from the settings.
 */
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { DesktopAudioDevice } from '../../../links/sound/desktop-modem';
import { GroupBody, StepperRow, useDesktop } from '../../../ui';
import { DeviceChips, DeviceField } from '../../radio/sound/device-chips';
import { stepSstvSpeakerVolume } from './speaker-volume';

interface SpeakerOutputRowsProps {
  /** The computer's. */
  readonly outputs: readonly DesktopAudioDevice[];
}

/** How loud, and on a computer where, the speaker plays what is heard and sent. A change is heard at once. */
export function SpeakerOutputRows({ outputs }: SpeakerOutputRowsProps) {
  const t = useT();
  const { sstv } = useStation();
  const isComputer = useDesktop();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const { heard, sent, volume, speakers } = useEngineValue(({ config }) => ({
    heard: config.sstvSpeaker,
    sent: config.sstvSendSpeaker,
    volume: config.sstvSpeakerVolume,
    speakers: { id: config.sstvDesktopSpeakerId, name: config.sstvDesktopSpeakerName },
  }));
  // The service takes switches, loudness and output together, so a change of one sends the present
  // values of the others along. A phone has no output to name and passes undefined.
  const apply = (loudness: number, output: DesktopAudioDevice) =>
    sstv.setSpeaker({ heard, sent }, loudness, isComputer ? output : undefined);

  // Makes the handler for one button. At 100 there is no step up, so the button gets undefined in
  // place of a handler; at 10 the same goes for the step down.
  function stepTo(sstvSpeakerVolume: number | null) {
    if (sstvSpeakerVolume === null) return undefined;
    return () => {
      // The new volume is passed on directly, because the one read from the settings in this
      // render is still the old one.
      detached('sstv.speakerVolume', apply(sstvSpeakerVolume, speakers));
      detached('sstv.speakerVolume', updateConfig({ sstvSpeakerVolume }));
    };
  }

  function choose(picked: DesktopAudioDevice | null) {
    // Picking no device is stored as an empty id and name, which replaces both members of the
    // earlier choice.
    const { id, name } = picked ?? { id: '', name: '' };
    detached('sstv.speakerOutput', apply(volume, { id, name }));
    detached('sstv.speakerOutput', updateConfig({ sstvDesktopSpeakerId: id, sstvDesktopSpeakerName: name }));
  }

  const label = t('sstv.speaker.playOn');
  return (
    <>
      <StepperRow
        title={t('sstv.speaker.volume')}
        value={t('sstv.speaker.percent', { percent: volume })}
        onLess={stepTo(stepSstvSpeakerVolume(volume, -1))}
        onMore={stepTo(stepSstvSpeakerVolume(volume, 1))}
      />
      {isComputer && (
        <GroupBody>
          <DeviceField label={label}>
            <DeviceChips label={label} devices={outputs} stored={speakers} onPick={choose} />
          </DeviceField>
        </GroupBody>
      )}
    </>
  );
}
