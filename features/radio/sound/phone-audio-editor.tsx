/*
 * Builds the settings of a channel whose modem is the phone's own sound. The modem's readings are
 * polled at the top while the channel is enabled and handed down, so that the route really taken
 * can be set against the chosen one. Choices are read from the channel and written back as small
 * patches through update. A separate note asks for the microphone when it is mounted, and dials
 * the channel's link again after a yes. On iOS the routing and keying controls give way to a text.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Text, View } from 'react-native';
import type { ModemReadings } from '../../../engine/links/sound-modem';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useFeatureFlag } from '../../../foundation/remote/feature-flags';
import {
  AUDIO_DEVICE_SYSTEM_DEFAULT,
  AUDIO_OUTPUT_OPTIONS,
  AUDIO_SOURCE_OPTIONS,
  describeAudioDevice,
  fx25SendUnsupported,
  isSuspectRoute,
  rankAudioDevices,
  TRANSMIT_ROUTE_NOT_YET,
  TRANSMIT_ROUTE_QUIET,
  TRANSMIT_ROUTE_UNREPORTED,
  transmitRoute,
} from '../../../links/sound/audio-channel';
import { hasPermission, isAvailable, requestPermission } from '../../../links/sound/audio-modem';
import { sameUsbDevice, usbDeviceLabel, usbDeviceStoredName } from '../../../links/streams/usb-devices';
import { appFacts } from '../../../native/app-facts';
import { ChipField, GroupBody, SettingsGroup, useAppActive, useShared, useTheme } from '../../../ui';
import type { ChannelEditorProps } from '../channel/channel-editor';
import { TxDelayRow } from '../channel/tx-delay-row';
import { AccentNote, Advice, TextBlock } from '../device-parts';
import { useSystemAdvice } from '../system-advice';
import { useLink } from '../use-link';
import { useListing } from '../use-listing';
import {
  EffortSection,
  Fx25Section,
  LiveSignal,
  ModemModeSection,
  PttLineSection,
  PttModeSection,
  RecordSection,
} from './audio-sections';
import { Cm108PttSettings } from './cm108-ptt-settings';
import { DeviceField, ListedChips } from './device-chips';
import { useModemReadings } from './use-modem-readings';

/**
 * In milliseconds. The routes on screen can lag behind the modem by about this much.
 */
const ROUTES_EVERY_MS = 2000;
const ANSWER_LINES = 3;

/** The audio modem of a phone. All of it shows, or needs, a running one. */
export function PhoneAudioEditor({ channel, update }: ChannelEditorProps) {
  const t = useT();
  const hasHf = useFeatureFlag('hf-packet');
  // Has to stand above the early return, as hooks must run in the same order on each render. The
  // second argument stops the polling while the channel is off.
  const readings = useModemReadings(ROUTES_EVERY_MS, channel.enabled);
  // Nothing below is mounted for a channel that is off, so the microphone isn't asked for either.
  if (!channel.enabled) return <TextBlock text={t('audio.needsEnabled')} />;

  const props = { channel, update };
  // iOS leads the sound as it sees fit, and lets no app reach a cable or a card that could key the radio.
  const isIos = appFacts.platform === 'ios';
  // The key mounts the microphone note afresh for another channel; without it the question, which
  // is put once per mount, would stay tied to the first. A stored PTT mode of serial or cm108
  // brings its own settings below the mode, but on iOS neither shows, whatever the channel has
  // stored.
  return (
    <>
      <MicrophoneNote key={channel.id} channelId={channel.id} />
      <LiveSignal />
      {isIos ? <TextBlock text={t('audio.iosNotes')} /> : <Routing {...props} readings={readings} />}
      <SettingsGroup>
        {hasHf && <ModemModeSection {...props} />}
        <Fx25Section {...props} isUnsupported={fx25SendUnsupported(channel.audioFx25, readings)} />
        <EffortSection {...props} />
      </SettingsGroup>
      <SettingsGroup>
        {!isIos && <PttModeSection {...props} serialHelp={t('audio.ptt.serial.help')} />}
        {!isIos && channel.audioPttMode === 'serial' && <KeyingAdapter {...props} />}
        {!isIos && channel.audioPttMode === 'cm108' && <Cm108PttSettings {...props} />}
        <TxDelayRow {...props} isModem />
      </SettingsGroup>
      <SettingsGroup>
        <RecordSection help={t('audio.record.help')} lines={ANSWER_LINES} />
      </SettingsGroup>
    </>
  );
}

/** Asks for the microphone, and says so while the modem has to do without. */
function MicrophoneNote({ channelId }: { readonly channelId: string }) {
  const shared = useShared();
  const t = useT();
  const reconnect = useEngineValue((engine) => engine.reconnect);
  const link = useLink(channelId);
  const active = useAppActive();
  // Starts as true so that no warning flashes up while the phone's question is still open. Only a
  // refusal turns it to false.
  const [granted, setGranted] = useState(true);
  const advise = useSystemAdvice('audio.openSettings');

  // As an effect event it sees the link and the reconnect of the latest render, although the
  // effect that asks ran at mount. A link that came up while the question was open therefore
  // counts.
  const take = useEffectEvent((answer: boolean) => {
    setGranted(answer);
    // Without a link of this channel, every other one would be dialled again.
    if (answer && link) detached('audio.regrant', reconnect(channelId));
  });
  useEffect(() => {
    if (!isAvailable() || hasPermission()) return;
    // Cleared on unmount, so that a late answer neither sets state nor dials a link for a channel
    // that is no longer shown.
    let isWanted = true;
    const asking = requestPermission().then((answer) => isWanted && take(answer));
    detached('audio.regrant', asking);
    return () => {
      isWanted = false;
    };
  }, []);
  // Looks again when the app becomes active, which covers a permission granted in the system's
  // settings, where the note's button leads. It only ever sets true: the note can go away here,
  // but not appear.
  useEffect(() => {
    if (active && hasPermission()) setGranted(true);
  }, [active]);

  if (granted) return null;
  return (
    <View role="alert" style={shared.errorBlock}>
      <Advice {...advise(t('audio.noMic'), 'app')} />
    </View>
  );
}

interface RoutingProps extends ChannelEditorProps {
  readonly readings: ModemReadings | null;
}

/** Where the sound comes from and goes to, and where it really came from and went. */
function Routing({ channel, update, readings }: RoutingProps) {
  const { type } = useTheme();
  const t = useT();
  const { soundModem } = useStation();
  const { found } = useListing(soundModem.phoneDevices);
  // Both are device types, the same numbers in which the readings give their routes. That is what
  // lets a chosen and a real route be compared.
  const { audioInputDeviceType: inputType, audioOutputDeviceType: outputType } = channel;
  // Undefined when no option has the stored value. The source then gets a fallback text as its
  // caption, and the output gets none.
  const source = AUDIO_SOURCE_OPTIONS.find(({ value }) => value === channel.audioInputSource);
  const output = AUDIO_OUTPUT_OPTIONS.find(({ value }) => value === channel.audioOutput);

  // Inputs and outputs come in one listing and are split here. The automatic choice is put in
  // front by hand, so it can be picked even while found is null and no device is known yet.
  const devices = (isInput: boolean) => [
    { value: AUDIO_DEVICE_SYSTEM_DEFAULT as number, label: t('audio.automatic') },
    ...rankAudioDevices((found ?? []).filter((device) => device.isInput === isInput)).map((device) => ({
      value: device.type,
      label: describeAudioDevice(device),
    })),
  ];

  // A suspect input route takes the place of the help text, while a suspect output is added below
  // the route. Before the first reading the input counts as route 0 and the output as quiet.
  return (
    <SettingsGroup>
      <GroupBody>
        <ChipField
          label={t('audio.listenThrough')}
          value={inputType}
          options={devices(true)}
          onChange={(audioInputDeviceType) => update({ audioInputDeviceType })}
        />
        {isSuspectRoute(readings?.inputRoute ?? 0, inputType) ? (
          <AccentNote text={t('audio.route.suspectInput')} />
        ) : (
          <Text style={type.caption}>{t('audio.route.automaticHelp')}</Text>
        )}
      </GroupBody>
      <GroupBody>
        <ChipField
          label={t('audio.transmitThrough')}
          value={outputType}
          options={devices(false)}
          onChange={(audioOutputDeviceType) => update({ audioOutputDeviceType })}
        />
        <OutputRoute route={readings ? transmitRoute(readings) : TRANSMIT_ROUTE_QUIET} requested={outputType} />
      </GroupBody>
      <GroupBody>
        <ChipField
          label={t('audio.input')}
          value={channel.audioInputSource}
          options={AUDIO_SOURCE_OPTIONS.map(({ value, labelKey }) => ({ value: value as number, label: t(labelKey) }))}
          onChange={(audioInputSource) => update({ audioInputSource })}
        />
        <Text style={type.caption}>{t(source?.detailKey ?? 'audio.input.fallback')}</Text>
      </GroupBody>
      <GroupBody>
        <ChipField
          label={t('audio.output')}
          value={channel.audioOutput}
          options={AUDIO_OUTPUT_OPTIONS.map(({ value, labelKey }) => ({ value: value as number, label: t(labelKey) }))}
          onChange={(audioOutput) => update({ audioOutput })}
        />
        {output && <Text style={type.caption}>{t(output.detailKey)}</Text>}
      </GroupBody>
    </SettingsGroup>
  );
}

/** By which device the last transmission went out. */
function OutputRoute({ route, requested }: { readonly route: number; readonly requested: number }) {
  const { type } = useTheme();
  const t = useT();

  // The two special values are sorted out first, as they stand for no device and must not be
  // described as one.
  function text(): string {
    if (route === TRANSMIT_ROUTE_NOT_YET) return t('audio.route.outputNotYet');
    if (route === TRANSMIT_ROUTE_UNREPORTED) return t('audio.route.outputUnreported');
    return t('audio.route.outputLast', { device: describeAudioDevice({ type: route }) });
  }

  // Quiet also stands in while there are no readings, so nothing is said of a route before the
  // modem has answered.
  if (route === TRANSMIT_ROUTE_QUIET) return null;
  return (
    <>
      <Text style={type.caption}>{text()}</Text>
      {isSuspectRoute(route, requested) && <AccentNote text={t('audio.route.suspectOutput')} />}
    </>
  );
}

/** The USB serial adapter that keys the radio. */
function KeyingAdapter({ channel, update }: ChannelEditorProps) {
  const shared = useShared();
  const t = useT();
  const { linkDevices } = useStation();
  const { found, error } = useListing(linkDevices.usbDevices);
  const label = t('audio.ptt.adapter');
  // Kept by vendor and product and not by deviceId, since Android gives a device a new id when it
  // is plugged in again.
  const stored = { vendorId: channel.audioPttVendorId, productId: channel.audioPttProductId };
  // A failed reading counts as none, even if found still holds an earlier list. While the first
  // reading is under way both are null, and the missing adapter isn't reported yet.
  const hasNone = found?.length === 0 || error !== null;
  // The chosen adapter is looked up among those present, so one that is unplugged gives null while
  // its stored ids stay untouched. A pick writes ids and name in one patch, so they can't come to
  // belong to different adapters.
  return (
    <>
      <GroupBody>
        <DeviceField label={label} none={hasNone ? t('audio.ptt.noAdapter') : null}>
          <ListedChips
            label={label}
            devices={found ?? []}
            idOf={({ deviceId }) => String(deviceId)}
            labelOf={usbDeviceLabel}
            chosen={found?.find((device) => sameUsbDevice(device, stored)) ?? null}
            onPick={(device) =>
              update({
                audioPttVendorId: device.vendorId,
                audioPttProductId: device.productId,
                audioPttName: usbDeviceStoredName(device),
              })
            }
          />
        </DeviceField>
      </GroupBody>
      <View style={shared.groupDivider} />
      <PttLineSection channel={channel} update={update} />
    </>
  );
}
