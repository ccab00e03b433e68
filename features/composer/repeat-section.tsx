/*
 * Shows the repeat settings of a packet's page. Without a saved packet there is only a hint to
 * save first; with one there is a switch, and the interval appears below it while the repeat is
 * on. The switch goes through useComposerRepeat, which checks the packet before turning it on,
 * while the interval is written straight to the saved packets.
 */
import { Text } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import { GroupBody, noticeDialog, SettingsGroup, StackedChoice, ToggleRow, useClock, useNow, useTheme } from '../../ui';
import { issueText } from './compose-packet';
import { fieldsToSave, type PacketEdit } from './packet-edit';
import { intervalLabel, repeatLine } from './repeat-texts';
import { REPEAT_MINUTES, type SavedPacket } from './saved-packet';
import { useComposerRepeat } from './use-composer-repeat';
import { useSavedPackets } from './use-saved-packets';

interface RepeatSectionProps {
  readonly saved: SavedPacket | undefined;
  readonly edit: PacketEdit;
}

/** Sends a saved packet by itself, again and again. */
export function RepeatSection({ saved, edit }: RepeatSectionProps) {
  const { type } = useTheme();
  const t = useT();
  return (
    <SettingsGroup
      title={t('composer.section.repeat')}
      info={{ text: t('composer.section.repeat.info'), placement: 'composer.repeat', docs: 'packet-composer' }}
    >
      {saved ? (
        <RepeatSwitch saved={saved} edit={edit} />
      ) : (
        <GroupBody>
          <Text style={type.caption}>{t('composer.repeat.saveFirst')}</Text>
        </GroupBody>
      )}
      {saved?.repeat && <RepeatInterval saved={saved} />}
    </SettingsGroup>
  );
}

/**
 * The status is looked up by the packet's id and may be missing; repeatLine copes with that. An
 * error colours the row only while the repeat is on.
 */
function RepeatSwitch({ saved, edit }: RepeatSectionProps & { readonly saved: SavedPacket }) {
  const t = useT();
  const { clock } = useClock();
  const callsign = useEngineValue(({ config }) => config.callsign);
  const status = useEngineValue(({ packetRepeats }) => packetRepeats.get(saved.id));
  const now = useNow(saved.repeat);
  // The page shows all that is wrong, but perhaps not where the switch is.
  const switchRepeat = useComposerRepeat((_, issue) => noticeDialog({ title: issueText(issue, t), body: '' }));

  // Takes the page's present edits along, so that typing that is not saved yet is part of both the
  // check and the save. The merged packet is what gets checked; the fields alone are what gets
  // stored with the new switch state.
  function change(on: boolean) {
    const fields = fieldsToSave(edit, callsign, timeOfDay());
    switchRepeat({ ...saved, ...fields }, on, fields);
  }

  return (
    <ToggleRow
      title={t('composer.repeat.toggle')}
      detail={repeatLine(saved, status, now, t, clock)}
      tone={saved.repeat && status?.error ? 'warning' : 'normal'}
      value={saved.repeat}
      onChange={change}
    />
  );
}

/**
 * The choice works with text, so minutes become strings on the way in and numbers again on the way
 * out: 60 is offered as "60" and stored as 60.
 */
function RepeatInterval({ saved: { id, repeatMinutes } }: { readonly saved: SavedPacket }) {
  const t = useT();
  const { change } = useSavedPackets();
  return (
    <GroupBody>
      <StackedChoice
        title={t('composer.repeat.interval')}
        value={String(repeatMinutes)}
        options={REPEAT_MINUTES.map((minutes) => ({ value: String(minutes), label: intervalLabel(minutes, t) }))}
        onChange={(minutes) => detached('composer.persist', change(id, { repeatMinutes: Number(minutes) }))}
      />
    </GroupBody>
  );
}
