/*
 * Building blocks for the settings of an audio channel, plus a live view of the running modem. The
 * setting sections are controlled: they show what the channel holds and pass a patch to update,
 * keeping no draft, so a choice shows once the channel has changed. The live view and the
 * recording turn to the modem itself instead, and the section for the keying line also looks
 * through the other channels for a clash over the cable.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { modemModePatch } from '../../../links/channels/channel-path';
import {
  AUDIO_DECODE_EFFORTS,
  AUDIO_MODEM_MODES,
  describeDecodeHealth,
  describePttLine,
  describeTuning,
  FX25_STRENGTHS,
  pttConflictsWithUsbTnc,
  signalMeterFraction,
} from '../../../links/sound/audio-channel';
import {
  ChipChoice,
  ChipField,
  FieldHeading,
  GroupBody,
  Meter,
  optionsHelp,
  SettingsGroup,
  SmallButton,
  ToggleRow,
  useShared,
  useTheme,
} from '../../../ui';
import type { ChannelEditorProps } from '../channel/channel-editor';
import { AccentNote } from '../device-parts';
import { useModemReadings } from './use-modem-readings';

// What the audio modem's settings are made of on every platform. All but the first stand in a settings group.

const GUIDE = 'afsk-audio-modem';
/**
 * Asks for new readings twice a second, often enough for a meter that seems to move.
 */
const SIGNAL_EVERY_MS = 500;

/** How loud the running modem hears the radio, and what it makes of it. */
export function LiveSignal() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const readings = useModemReadings(SIGNAL_EVERY_MS);
  // Until there are readings, the zeros give an empty meter and counts of nothing, so the group
  // keeps its place on the page.
  const {
    signalLevel = 0,
    framesDecoded = 0,
    fcsErrors = 0,
    framesRepaired = 0,
    framesFx25Corrected = 0,
  } = readings ?? {};
  // Goes by the mode that the modem is running in, not by the stored setting. In other modes it
  // stays null and the line is left out.
  const tuning = readings?.modemMode === 'hf300' ? describeTuning(readings.lastOffsetHz) : null;
  // Without readings this is undefined, and with a free channel false; React draws neither, so the
  // tag appears only while the channel is busy.
  const busy = readings?.channelBusy && (
    <View style={shared.likelyTag}>
      <Text style={shared.likelyText}>{t('audio.channelBusy')}</Text>
    </View>
  );
  // The meter takes a percentage while the level is turned into a fraction, hence the factor: 0.4
  // becomes 40.
  return (
    <SettingsGroup title={t('audio.signal')} accessory={busy}>
      <GroupBody>
        <Meter percent={signalMeterFraction(signalLevel) * 100} />
        <Text style={type.caption}>
          {describeDecodeHealth(framesDecoded, fcsErrors, framesRepaired, framesFx25Corrected)}
        </Text>
        {tuning !== null && <Text style={type.caption}>{tuning}</Text>}
      </GroupBody>
    </SettingsGroup>
  );
}

/** For those who have the feature flag; without it the modem runs for VHF, whatever is stored. */
export function ModemModeSection({ channel, update }: ChannelEditorProps) {
  // Unlike its neighbours, which write their one field directly, this section has modemModePatch
  // work out the change from the whole channel and the chosen mode.
  const { type } = useTheme();
  const t = useT();
  const label = t('audio.mode');
  // The help of each option isn't only for the chips: all of them are joined into the text of the
  // info button, followed by a blank line and the help on tuning.
  const options = AUDIO_MODEM_MODES.map((value) => ({
    value,
    label: t(`audio.mode.${value}`),
    help: t(`audio.mode.${value}.help`),
  }));
  return (
    <GroupBody>
      <View>
        <FieldHeading
          strong
          label={label}
          info={{
            placement: 'audio.mode',
            docs: GUIDE,
            text: `${optionsHelp(options)}\n\n${t('audio.hf.tuning.help')}`,
          }}
        />
        <ChipChoice
          label={label}
          value={channel.audioModemMode}
          options={options}
          onChange={(mode) => update(modemModePatch(channel, mode))}
        />
      </View>
      {channel.audioModemMode === 'hf300' && <Text style={type.caption}>{t('audio.hf.setup')}</Text>}
    </GroupBody>
  );
}

interface Fx25SectionProps extends ChannelEditorProps {
  /** The running modem is too old to send it. */
  readonly isUnsupported?: boolean;
}

/**
 * An unsupported modem changes only the wording and the tone of the row. The switch and the
 * strengths can still be used, and are stored for a modem that can send it.
 */
export function Fx25Section({ channel, update, isUnsupported = false }: Fx25SectionProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { audioFx25: isOn, audioFx25CheckBytes: strength } = channel;
  const label = t('audio.fx25.strength');
  // The channel may hold a number that isn't offered. Then nothing is found and the help line is
  // left out, so no text is looked up under a key that doesn't exist.
  const chosen = FX25_STRENGTHS.find((one) => one === strength);
  // Switching off writes only the flag. The strength stays in the channel, hidden, and is there
  // again when the switch goes back on.
  return (
    <>
      <ToggleRow
        title={t('audio.fx25')}
        detail={t(isUnsupported ? 'audio.fx25.needsUpdate' : isOn ? 'audio.fx25.on' : 'audio.fx25.off')}
        tone={isUnsupported ? 'warning' : 'normal'}
        info={{ placement: 'audio.fx25', docs: GUIDE, text: t('audio.fx25.help') }}
        value={isOn}
        onChange={(audioFx25) => update({ audioFx25 })}
      />
      {isOn && (
        <>
          <View style={shared.groupDivider} />
          <GroupBody>
            <View>
              <FieldHeading strong label={label} />
              <ChipChoice
                label={label}
                value={strength}
                options={FX25_STRENGTHS.map((value) => ({ value, label: t(`audio.fx25.strength.${value}`) }))}
                onChange={(audioFx25CheckBytes) => update({ audioFx25CheckBytes })}
              />
            </View>
            {chosen && <Text style={type.caption}>{t(`audio.fx25.strength.${chosen}.help`)}</Text>}
          </GroupBody>
        </>
      )}
    </>
  );
}

export function EffortSection({ channel, update }: ChannelEditorProps) {
  // Each option brings its own help along, so no separate text is given to the info button here.
  const t = useT();
  return (
    <GroupBody>
      <ChipField
        label={t('audio.effort')}
        info={{ placement: 'audio.effort', docs: GUIDE }}
        value={channel.audioDecodeEffort}
        options={AUDIO_DECODE_EFFORTS.map((value) => ({
          value,
          label: t(`audio.effort.${value}`),
          help: t(`audio.effort.${value}.help`),
        }))}
        onChange={(audioDecodeEffort) => update({ audioDecodeEffort })}
      />
    </GroupBody>
  );
}

interface PttModeSectionProps extends ChannelEditorProps {
  /** What a serial cable is on this platform. */
  readonly serialHelp: string;
}

/** What makes the radio transmit. */
export function PttModeSection({ channel, update, serialHelp }: PttModeSectionProps) {
  // Two of the options are explained by fixed texts, while the help for the serial cable comes
  // from the caller, as the cable differs by platform.
  const t = useT();
  return (
    <GroupBody>
      <ChipField
        label={t('audio.ptt')}
        info={{ placement: 'audio.ptt', docs: GUIDE }}
        value={channel.audioPttMode}
        options={[
          { value: 'vox', label: t('audio.ptt.vox'), help: t('audio.ptt.vox.help') },
          { value: 'serial', label: t('audio.ptt.serial'), help: serialHelp },
          { value: 'cm108', label: t('audio.ptt.cm108'), help: t('audio.ptt.cm108.help') },
        ]}
        onChange={(audioPttMode) => update({ audioPttMode })}
      />
    </GroupBody>
  );
}

/** The line of the serial cable that keys the radio, and whether the cable is free for it. */
export function PttLineSection({ channel, update }: ChannelEditorProps) {
  const t = useT();
  const label = t('audio.ptt.line');
  const { audioPttVendorId, audioPttProductId } = channel;
  // Compares the vendor and product ids of the keying cable with those of each USB channel.
  // Whether that channel is on goes into the comparison too, so the note can follow when it is
  // switched.
  const isTaken = useEngineValue(({ config }) =>
    config.channels.some(
      ({ type, enabled, usbVendorId, usbProductId }) =>
        type === 'usb' &&
        pttConflictsWithUsbTnc(audioPttVendorId, audioPttProductId, enabled, usbVendorId, usbProductId),
    ),
  );
  // A cable in use elsewhere only adds a note under the choice; the line can still be changed. The
  // constant type keeps the two values as literals, which the channel's field needs.
  return (
    <GroupBody>
      <View>
        <FieldHeading
          strong
          label={label}
          info={{ placement: 'audio.ptt.line', docs: GUIDE, text: t('audio.ptt.line.help') }}
        />
        <ChipChoice
          label={label}
          value={channel.audioPttLine}
          options={(['rts', 'dtr'] as const).map((value) => ({ value, label: describePttLine(value) }))}
          onChange={(audioPttLine) => update({ audioPttLine })}
        />
      </View>
      {isTaken && <AccentNote text={t('audio.ptt.conflict')} />}
    </GroupBody>
  );
}

/**
 * Handed to the modem with each recording, so an answer can't be expected until about half a
 * minute after the press.
 */
const RECORDED_SECONDS = 30;

interface RecordSectionProps {
  readonly help: string;
  /** How many lines of the answer are shown; all without it. */
  readonly lines?: number;
}

/** Records what the modem hears, for somebody who can tell what is wrong with it. */
export function RecordSection({ help, lines }: RecordSectionProps) {
  const shared = useShared();
  const t = useT();
  const { soundModem } = useStation();
  // Null means that no answer has come yet, and only null hides the text, so an empty answer still
  // counts as one.
  const [answer, setAnswer] = useState<string | null>(null);
  // The earlier answer stays on the page until the next one replaces it. If recording fails,
  // setAnswer isn't called and the rejection goes to detached.
  const record = () => detached('audio.record', soundModem.record(RECORDED_SECONDS).then(setAnswer));
  // The answer can be selected, so that it can be copied and passed on. Left undefined, the number
  // of lines sets no limit.
  return (
    <GroupBody>
      <View>
        <FieldHeading strong label={t('audio.record')} info={{ placement: 'audio.record', text: help }} />
        <SmallButton ownLine label={t('audio.record.button')} onPress={record} />
      </View>
      {answer !== null && (
        <Text role="status" selectable numberOfLines={lines} style={shared.mono}>
          {answer}
        </Text>
      )}
    </GroupBody>
  );
}
