/*
 * Shows the stored settings for receiving and sending SSTV pictures and changes them. Values come
 * from the engine's config, and a change goes back through `save` as a patch that holds only the
 * touched fields. The speaker switch for what is heard also calls the station's service, while the
 * other rows leave that service alone. Which rows appear depends on what the sound link can do, on
 * whether this is a computer, and on switches further up. The one-line details under the speaker
 * switches come from the station's live state and not from the config.
 */
import { ScrollView } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { desktopInfo } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { canPlaySstvOnSpeaker, canPlaySstvSendOnSpeaker, canRecordSstv, canSendSstv } from '../../links/sound/sstv';
import { useSnapshot } from '../../seam/use-snapshot';
import { SectionHeading, SettingsGroup, SettingsPage, ToggleRow, useDesktop, useShared } from '../../ui';
import { HoldLevelRow } from '../cw/hold-level-row';
import { ListenThrough } from '../radio/sound/listen-through';
import { TransmitThrough } from '../radio/sound/transmit-through';
import { useListing } from '../radio/use-listing';
import { useChangeSettings } from '../settings/save-setting';
import { setSkyVisit, skyShownMode, useSkyVisit } from './sky-visit';
import { speakerDetail } from './speaker/speaker-detail';
import { SpeakerOutputRows } from './speaker/speaker-output-rows';
import { SSTV_DEFAULT_ALBUM } from './sstv-modes';
import { useSstv } from './use-sstv';

export function SstvSettingsScreen() {
  const shared = useShared();
  const t = useT();
  const { sstv, soundModem } = useStation();
  const isComputer = useDesktop();
  const { source, speaker } = useSstv();
  // Sending keeps its own speaker status, apart from the one in the receiving state, so the two
  // speaker rows can tell different things at the same time.
  const { speaker: sendSpeaker } = useSnapshot(sstv.transmission);
  const config = useEngineValue((engine) => engine.config);
  const save = useChangeSettings();
  // Both lists fall back to empty ones while the listing has found nothing, so the pickers below
  // get an array in either case.
  const { inputs = [], outputs = [] } = useListing(soundModem.computerDevices).found ?? {};
  const visit = useSkyVisit();
  const album = SSTV_DEFAULT_ALBUM;

  const hasSpeaker = canPlaySstvOnSpeaker();
  // This also decides where the output rows stand. With the speaker for heard pictures on, they
  // come right under its switch; with only the one for sending on, they come in the sending group.
  // With both on they are drawn once, in the upper place, because the lower one asks for
  // `!showsOutput`.
  const showsOutput = hasSpeaker && config.sstvSpeaker;
  const heard = speakerDetail(speaker, 'heard', isComputer);
  const sent = speakerDetail(sendSpeaker, 'sent', isComputer);

  // Does two things, since the receiver takes its speaker settings when listening starts: it tells
  // the station now, and it stores the choice for the next start.
  function switchSpeaker(on: boolean) {
    const { sstvSpeakerVolume, sstvDesktopSpeakerId: id, sstvDesktopSpeakerName: name } = config;
    // Only `heard` is given, so the station leaves the speaker for sending as it is. A device is
    // named on a computer only. The result isn't awaited here, so the setting is saved without
    // waiting for the station.
    detached('sstv.speaker', sstv.setSpeaker({ heard: on }, sstvSpeakerVolume, isComputer ? { id, name } : undefined));
    save('sstv.speaker', { sstvSpeaker: on });
  }

  // Further down, the Morse rows build on each other: the hold switch needs the callsign switch,
  // and the level row needs both. The level row is left out only if `desktopInfo()` says `cw:
  // false`; where there is no desktop info at all, it stays.
  return (
    <SettingsPage title={t('sstv.settings.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <ListenThrough
          placement="sstv.input"
          docs="sstv#listening"
          channel={source === 'audio-channel' ? t('sstv.input.channel') : null}
          phone={{
            type: config.sstvInputDevice,
            // A phone stores a type of input, a computer an id with a name. They are separate
            // fields of the config, so picking on one kind of device doesn't overwrite the choice
            // of the other.
            onPick: (sstvInputDevice) => save('sstv.input', { sstvInputDevice }),
          }}
          computer={{
            inputs,
            stored: { id: config.sstvDesktopInputId, name: config.sstvDesktopInputName },
            onPick: ({ id, name }) => save('sstv.input', { sstvDesktopInputId: id, sstvDesktopInputName: name }),
          }}
        />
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
              // The switch shows what the visit and the setting give together. The visit is
              // cleared first, so that it no longer has a say beside the value saved next.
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
              {isComputer && (
                <TransmitThrough
                  isAudioChannelRunning={sstv.isAudioChannelRunning}
                  channel={t('sstv.output.channel')}
                  outputs={outputs}
                  stored={{ id: config.sstvDesktopOutputId, name: config.sstvDesktopOutputName }}
                  onPick={({ id, name }) =>
                    save('sstv.output', { sstvDesktopOutputId: id, sstvDesktopOutputName: name })
                  }
                />
              )}
            </SettingsGroup>
          </>
        )}
      </ScrollView>
    </SettingsPage>
  );
}
