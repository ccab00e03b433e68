/*
 * Lets the user set how Morse code is sent and read, and through which sound devices. The rows
 * show the engine's configuration and write each change back at once, so there is no draft and no
 * save button for them. The listening pitch takes another way, through `holdPitch`, which it
 * shares with the code that runs the listening. The macros are left to a section of their own.
 */
import { ScrollView } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { useT } from '../../foundation/locale/i18n-provider';
import type { DesktopAudioDevice } from '../../links/sound/desktop-modem';
import { SectionHeading, SettingsGroup, SettingsPage, StepperRow, ToggleRow, useDesktop, useShared } from '../../ui';
import { ListenThrough } from '../radio/sound/listen-through';
import { TransmitThrough } from '../radio/sound/transmit-through';
import { useListing } from '../radio/use-listing';
import { useChangeSettings } from '../settings/save-setting';
import {
  CW_DEFAULT_PITCH,
  CW_LISTEN_HIGH,
  CW_LISTEN_LOW,
  CW_LISTEN_WINDOW,
  CW_MAX_PITCH,
  CW_MAX_WPM,
  CW_MIN_PITCH,
  CW_MIN_WPM,
} from './cw-settings';
import { HoldLevelRow } from './hold-level-row';
import { MacrosSection } from './macros-section';
import { useCw } from './use-cw';
import { useListening } from './use-listening';

/**
 * Sending moves in coarser steps than listening, which has to be brought close to a signal on the
 * air.
 */
const PITCH_STEP = 50;
const LISTEN_STEP = 10;
/**
 * The pitch stays a full window away from both ends, so that the band around it never reaches
 * outside the listening range. Were the range 300 to 1200 and the window 100, the pitch could go
 * from 400 to 1100.
 */
const LOWEST_LISTEN_PITCH = CW_LISTEN_LOW + CW_LISTEN_WINDOW;
const HIGHEST_LISTEN_PITCH = CW_LISTEN_HIGH - CW_LISTEN_WINDOW;
/** How much slower a text is sent at first with longer gaps, and how fast at most. */
const SPACING_BELOW = 5;
const FIRST_SPACING = 10;

export function CwSettingsScreen() {
  const shared = useShared();
  const t = useT();
  const { soundModem } = useStation();
  const { source } = useCw();
  const config = useEngineValue((engine) => engine.config);
  const save = useChangeSettings();
  // Both lists are empty until the devices have been found, so the page doesn't wait for them.
  const { inputs = [], outputs = [] } = useListing(soundModem.computerDevices).found ?? {};
  return (
    <SettingsPage title={t('cw.settings.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <SendingSettings outputs={outputs} />
        <ReadingSettings />
        <ListenThrough
          placement="cw.input"
          docs="cw#listening"
          channel={source === 'audio-channel' ? t('cw.input.channel') : null}
          phone={{ type: config.cwInputDevice, onPick: (cwInputDevice) => save('cw.input', { cwInputDevice }) }}
          computer={{
            inputs,
            stored: { id: config.cwDesktopInputId, name: config.cwDesktopInputName },
            // Id and name go into one save, so that the stored pair can't mix two devices.
            onPick: ({ id, name }) => save('cw.input', { cwDesktopInputId: id, cwDesktopInputName: name }),
          }}
        />
        <MacrosSection />
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * At the end of a range a `StepperRow` gets no handler, instead of one that would save a value
 * beyond it. The sending pitch is clamped as well: 30 Hz below the maximum, a step up moves by 30
 * and not by 50.
 */
function SendingSettings({ outputs }: { readonly outputs: readonly DesktopAudioDevice[] }) {
  const t = useT();
  const { cw } = useStation();
  const isComputer = useDesktop();
  const config = useEngineValue((engine) => engine.config);
  const save = useChangeSettings();
  const { cwWpm: wpm, cwSpacingWpm: spacing, cwPitchHz: pitch } = config;

  // These three answer a handler and save nothing until it is called. That suits the steppers,
  // which take it as it is; the spacing switch learns its value only when pressed, so it calls the
  // result itself.
  const speed = (cwWpm: number) => () => save('cw.wpm', { cwWpm });
  const space = (cwSpacingWpm: number) => () => save('cw.spacing', { cwSpacingWpm });
  const tone = (cwPitchHz: number) => () => save('cw.pitch', { cwPitchHz });
  // At 20 WPM this is 10, at 12 it is 7. Near the slowest speed `CW_MIN_WPM` wins, and the spacing
  // may then equal the speed.
  const firstSpacing = Math.max(CW_MIN_WPM, Math.min(FIRST_SPACING, wpm - SPACING_BELOW));
  // Lowering the speed leaves the spacing alone, so the spacing can end up at or above it. Its row
  // then says so and offers only the way down. Upwards it stops one below the speed: at 12 WPM, 11
  // is the last step.
  return (
    <>
      <SectionHeading label={t('cw.settings.sending')} />
      <SettingsGroup>
        <StepperRow
          title={t('cw.settings.speed')}
          value={t('cw.settings.wpm', { wpm })}
          onLess={wpm > CW_MIN_WPM ? speed(wpm - 1) : undefined}
          onMore={wpm < CW_MAX_WPM ? speed(wpm + 1) : undefined}
        />
        <ToggleRow
          title={t('cw.settings.spacing')}
          detail={t('cw.settings.spacing.detail')}
          value={spacing > 0}
          onChange={(on) => space(on ? firstSpacing : 0)()}
        />
        {spacing > 0 && (
          <StepperRow
            title={t('cw.settings.spacing.speed')}
            detail={spacing < wpm ? undefined : t('cw.settings.spacing.notBelow')}
            value={t('cw.settings.wpm', { wpm: spacing })}
            onLess={spacing > CW_MIN_WPM ? space(spacing - 1) : undefined}
            onMore={spacing < wpm - 1 ? space(spacing + 1) : undefined}
          />
        )}
        <StepperRow
          title={t('cw.settings.pitch')}
          value={t('cw.settings.hz', { hz: pitch })}
          onLess={pitch > CW_MIN_PITCH ? tone(Math.max(CW_MIN_PITCH, pitch - PITCH_STEP)) : undefined}
          onMore={pitch < CW_MAX_PITCH ? tone(Math.min(CW_MAX_PITCH, pitch + PITCH_STEP)) : undefined}
        />
        <ToggleRow
          title={t('cw.settings.hold')}
          detail={t('sstv.cwHold.detail')}
          value={config.cwHold}
          onChange={(cwHold) => save('cw.hold', { cwHold })}
        />
        {config.cwHold && <HoldLevelRow />}
        {isComputer && (
          <TransmitThrough
            isAudioChannelRunning={cw.isAudioChannelRunning}
            channel={t('cw.send.via.channel')}
            outputs={outputs}
            stored={{ id: config.cwDesktopOutputId, name: config.cwDesktopOutputName }}
            onPick={({ id, name }) => save('cw.output', { cwDesktopOutputId: id, cwDesktopOutputName: name })}
          />
        )}
      </SettingsGroup>
    </>
  );
}

/**
 * A pitch of 0 means the whole band, so one number serves as both switch and value. Switching off
 * overwrites the pitch, and switching on again starts at `CW_DEFAULT_PITCH`, not where it was.
 */
function ReadingSettings() {
  const t = useT();
  const pitch = useEngineValue(({ config }) => config.cwListenPitchHz);
  const { holdPitch } = useListening();
  // A pitch held from a signal needn't be a multiple of the step: 651 goes to 641 or 661. Near an
  // end the step is cut short at the limit.
  const lower = Math.max(LOWEST_LISTEN_PITCH, pitch - LISTEN_STEP);
  const higher = Math.min(HIGHEST_LISTEN_PITCH, pitch + LISTEN_STEP);
  return (
    <>
      <SectionHeading label={t('cw.settings.reading')} />
      <SettingsGroup>
        <ToggleRow
          title={t('cw.settings.listenPitch')}
          detail={t('cw.settings.listenPitch.detail', { window: CW_LISTEN_WINDOW })}
          value={pitch > 0}
          onChange={(on) => holdPitch(on ? CW_DEFAULT_PITCH : 0)}
        />
        {pitch > 0 && (
          <StepperRow
            title={t('cw.settings.listenAt')}
            value={t('cw.settings.hz', { hz: pitch })}
            onLess={pitch > LOWEST_LISTEN_PITCH ? () => holdPitch(lower) : undefined}
            onMore={pitch < HIGHEST_LISTEN_PITCH ? () => holdPitch(higher) : undefined}
          />
        )}
      </SettingsGroup>
    </>
  );
}
