import { ScrollView, Text } from 'react-native';
import type { AppConfig } from '../../config/app-config';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { desktopInfo } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { AUDIO_DEVICE_SYSTEM_DEFAULT, AUDIO_DEVICE_TYPES, describeAudioDevice } from '../../links/audio-channel';
import { canPlaySstvOnSpeaker, canPlaySstvSendOnSpeaker, canRecordSstv, canSendSstv } from '../../links/audio-modem';
import type { DesktopAudioDevice } from '../../links/desktop-modem';
import { useSnapshot } from '../../seam/use-snapshot';
import {
  ChipChoice,
  GroupBody,
  SectionHeading,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  useDesktop,
  useShared,
  useTheme,
} from '../../ui';
import { HoldLevelRow } from '../cw/hold-level-row';
import { DeviceChips, DeviceField } from '../radio/device-chips';
import { TextBlock } from '../radio/device-parts';
import { useListing } from '../radio/use-listing';
import { setSkyVisit, skyShownMode, useSkyVisit } from './sky-visit';
import { speakerDetail } from './speaker-detail';
import { SpeakerOutputRows } from './speaker-output-rows';
import { SSTV_DEFAULT_ALBUM } from './sstv-modes';
import { useSstv } from './use-sstv';

/** Inputs that a phone may have besides its microphone, in the order in which they are offered. */
const OTHER_INPUTS: readonly number[] = [
  AUDIO_DEVICE_TYPES.usbHeadset,
  AUDIO_DEVICE_TYPES.usbDevice,
  AUDIO_DEVICE_TYPES.usbAccessory,
  AUDIO_DEVICE_TYPES.wiredHeadset,
  AUDIO_DEVICE_TYPES.lineAnalog,
  AUDIO_DEVICE_TYPES.auxLine,
  AUDIO_DEVICE_TYPES.dock,
  AUDIO_DEVICE_TYPES.bluetoothSco,
];

export function SstvSettingsScreen() {
  const shared = useShared();
  const t = useT();
  const { sstv, soundModem } = useStation();
  const isComputer = useDesktop();
  const { source, speaker } = useSstv();
  const { speaker: sendSpeaker } = useSnapshot(sstv.transmission);
  const config = useEngineValue((engine) => engine.config);
  const save = useSave();
  const { inputs = [], outputs = [] } = useListing(soundModem.computerDevices).found ?? {};
  const visit = useSkyVisit();
  const album = SSTV_DEFAULT_ALBUM;

  const hasSpeaker = canPlaySstvOnSpeaker();
  const showsOutput = hasSpeaker && config.sstvSpeaker;
  const heard = speakerDetail(speaker, 'heard', isComputer);
  const sent = speakerDetail(sendSpeaker, 'sent', isComputer);

  function switchSpeaker(on: boolean) {
    const { sstvSpeakerVolume, sstvDesktopSpeakerId: id, sstvDesktopSpeakerName: name } = config;
    detached('sstv.speaker', sstv.setSpeaker({ heard: on }, sstvSpeakerVolume, isComputer ? { id, name } : undefined));
    save('sstv.speaker', { sstvSpeaker: on });
  }

  return (
    <SettingsPage title={t('sstv.settings.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <SectionHeading
          label={t('audio.listenThrough')}
          info={{
            text: t(isComputer ? 'sstv.input.detail.computer' : 'sstv.input.detail'),
            placement: 'sstv.input',
            docs: 'sstv#listening',
          }}
        />
        {source === 'audio-channel' ? (
          <TextBlock text={t('sstv.input.channel')} />
        ) : (
          <SettingsGroup>
            <GroupBody>{isComputer ? <ComputerInput inputs={inputs} /> : <PhoneInput />}</GroupBody>
          </SettingsGroup>
        )}
        <SettingsGroup>
          {hasSpeaker && (
            <ToggleRow
              title={t(isComputer ? 'sstv.speaker.computer' : 'sstv.speaker')}
              detail={t(heard.key)}
              tone={heard.tone}
              value={config.sstvSpeaker}
              onChange={switchSpeaker}
            />
          )}
          {showsOutput && <SpeakerOutputRows outputs={outputs} />}
          <ToggleRow
            title={t('sstv.sky.switch')}
            detail={t('sstv.sky.switch.detail')}
            value={skyShownMode(visit, config.sstvSkyChart) !== 'closed'}
            onChange={(sstvSkyChart) => {
              setSkyVisit(null);
              save('sstv.skyChart', { sstvSkyChart });
            }}
          />
          <ToggleRow
            title={t('sstv.autoSave')}
            detail={t(isComputer ? 'sstv.autoSave.detail.computer' : 'sstv.autoSave.detail', { album })}
            value={config.sstvAutoSave}
            onChange={(sstvAutoSave) => save('sstv.autoSave', { sstvAutoSave })}
          />
          {canRecordSstv() && (
            <ToggleRow
              title={t('sstv.record')}
              value={config.sstvRecord}
              onChange={(sstvRecord) => save('sstv.record', { sstvRecord })}
            />
          )}
        </SettingsGroup>
        {canSendSstv() && (
          <>
            <SectionHeading label={t('sstv.settings.sending')} />
            <SettingsGroup>
              <ToggleRow
                title={t('sstv.cwId')}
                value={config.sstvCwId}
                onChange={(sstvCwId) => save('sstv.cwId', { sstvCwId })}
              />
              {config.sstvCwId && (
                <ToggleRow
                  title={t('sstv.cwHold')}
                  detail={t('sstv.cwHold.detail')}
                  value={config.sstvCwHold}
                  onChange={(sstvCwHold) => save('sstv.cwHold', { sstvCwHold })}
                />
              )}
              {config.sstvCwId && config.sstvCwHold && desktopInfo()?.cw !== false && <HoldLevelRow />}
              {canPlaySstvSendOnSpeaker() && (
                <ToggleRow
                  title={t(isComputer ? 'sstv.sendSpeaker.computer' : 'sstv.sendSpeaker')}
                  detail={t(sent.key)}
                  tone={sent.tone}
                  value={config.sstvSendSpeaker}
                  onChange={(sstvSendSpeaker) => save('sstv.sendSpeaker', { sstvSendSpeaker })}
                />
              )}
              {canPlaySstvSendOnSpeaker() && config.sstvSendSpeaker && !showsOutput && (
                <SpeakerOutputRows outputs={outputs} />
              )}
              {isComputer && <ComputerOutput outputs={outputs} />}
            </SettingsGroup>
          </>
        )}
      </ScrollView>
    </SettingsPage>
  );
}

function useSave(): (place: string, change: Partial<AppConfig>) => void {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return (place, change) => detached(place, updateConfig(change));
}

/** Each kind of device stands for whichever of them is plugged in. */
function PhoneInput() {
  const t = useT();
  const { soundModem } = useStation();
  const chosen = useEngineValue(({ config }) => config.sstvInputDevice);
  const save = useSave();
  const devices = useListing(soundModem.phoneDevices).found ?? [];
  const attached = OTHER_INPUTS.filter((type) => devices.some((device) => device.isInput && device.type === type));
  const offered = [AUDIO_DEVICE_SYSTEM_DEFAULT, AUDIO_DEVICE_TYPES.builtinMic, ...attached];
  return (
    <ChipChoice
      label={t('audio.listenThrough')}
      value={chosen}
      // One that was chosen earlier stays in sight while it is unplugged.
      options={[...new Set([...offered, chosen])].map((type) => ({
        value: type,
        label: type === AUDIO_DEVICE_SYSTEM_DEFAULT ? t('audio.automatic') : describeAudioDevice({ type }),
      }))}
      onChange={(sstvInputDevice) => save('sstv.input', { sstvInputDevice })}
    />
  );
}

function ComputerInput({ inputs }: { readonly inputs: readonly DesktopAudioDevice[] }) {
  const t = useT();
  const stored = useEngineValue(({ config }) => ({ id: config.sstvDesktopInputId, name: config.sstvDesktopInputName }));
  const save = useSave();
  return (
    <DeviceChips
      label={t('audio.listenThrough')}
      devices={inputs}
      stored={stored}
      onPick={(picked) =>
        save('sstv.input', { sstvDesktopInputId: picked?.id ?? '', sstvDesktopInputName: picked?.name ?? '' })
      }
    />
  );
}

function ComputerOutput({ outputs }: { readonly outputs: readonly DesktopAudioDevice[] }) {
  const { type } = useTheme();
  const t = useT();
  const { sstv } = useStation();
  const stored = useEngineValue(({ config }) => ({
    id: config.sstvDesktopOutputId,
    name: config.sstvDesktopOutputName,
  }));
  const save = useSave();
  const hasChannel = useListing(sstv.isAudioChannelRunning).found === true;
  const label = t('audio.transmitThrough');
  return (
    <GroupBody>
      <DeviceField label={label}>
        {hasChannel ? (
          <Text style={type.secondary}>{t('sstv.output.channel')}</Text>
        ) : (
          <DeviceChips
            label={label}
            devices={outputs}
            stored={stored}
            onPick={(picked) =>
              save('sstv.output', { sstvDesktopOutputId: picked?.id ?? '', sstvDesktopOutputName: picked?.name ?? '' })
            }
          />
        )}
      </DeviceField>
      {!hasChannel && <Text style={type.caption}>{t('audio.desktop.outputHelp')}</Text>}
    </GroupBody>
  );
}
