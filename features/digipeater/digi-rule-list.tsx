/*
 * Lists the digipeater's rules with a line on what each does, and opens one at a time in the
 * editor. The rules aren't held here: they come from the engine's config, and adding, moving,
 * removing and editing each hand a change function to useSaveRules. That applies it to the rules
 * it gets at saving time, renumbers the result and marks the preset as custom. The saved config
 * then flows back into the list.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { blankRule, type DigiRule, moveRule, renumbered, ruleMatchText } from '../../config/digipeater-settings';
import { useEngineValue } from '../../engine/use-engine';
import { type Translate, useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import type { Channel } from '../../links/channels/channel';
import {
  GroupBody,
  IconPlus,
  makeStyles,
  SectionHeading,
  SettingsGroup,
  Touchable,
  useShared,
  useTheme,
} from '../../ui';
import { useSaveGateway } from '../igate/save-gateway';
import { DigiRuleEditor } from './digi-rule-editor';

/** The operator's own rules, one of them open to be edited. */
export function DigiRules() {
  const shared = useShared();
  const styles = useStyles();
  const { type, stateColors } = useTheme();
  const t = useT();
  const rules = useEngineValue(({ config }) => config.digipeater.rules);
  const saveRules = useSaveRules();
  // Holds the id, not the position, so the same rule stays open when it is moved up or down. Null
  // when all are closed.
  const [open, setOpen] = useState<string | null>(null);

  function add() {
    // The id is made before saving so that it can be marked open right away; the editor appears as
    // soon as the config contains the rule.
    const id = `rule-${timeOfDay()}`;
    setOpen(id);
    saveRules('digi_rule_add', 'added', (newest) => [...newest, blankRule(id)]);
  }

  // The position is looked up in the list being saved, not taken from the screen, where it could
  // be out of date by then.
  function move(id: string, step: 1 | -1) {
    saveRules('digi_rule_move', step < 0 ? 'up' : 'down', (newest) =>
      moveRule(
        newest,
        newest.findIndex((rule) => rule.id === id),
        step,
      ),
    );
  }

  function remove(id: string) {
    setOpen(null);
    saveRules('digi_rule_remove', 'removed', (newest) => newest.filter((rule) => rule.id !== id));
  }

  // The first key of the change names the edit: { maxHops: 2 } is told as "maxHops". Fields that
  // aren't in the change keep their values.
  function editRule(id: string, change: Partial<DigiRule>) {
    saveRules('digi_rule_edit', Object.keys(change)[0] ?? 'set', (newest) =>
      newest.map((rule) => (rule.id === id ? { ...rule, ...change } : rule)),
    );
  }

  return (
    <>
      <SectionHeading label={t('digipeater.rules')} />
      <Text style={styles.detail}>{t('digipeater.rules.detail')}</Text>
      {rules.length === 0 && <Text style={styles.detail}>{t('digipeater.rules.empty')}</Text>}
      {rules.map((rule, place) => (
        <SettingsGroup key={rule.id}>
          <RuleHead
            rule={rule}
            place={place}
            isOpen={rule.id === open}
            onPress={() => setOpen(rule.id === open ? null : rule.id)}
          />
          {rule.id === open && (
            <GroupBody>
              <DigiRuleEditor
                rule={rule}
                isFirst={place === 0}
                isLast={place === rules.length - 1}
                onEdit={(change) => editRule(rule.id, change)}
                onMove={(step) => move(rule.id, step)}
                onRemove={() => remove(rule.id)}
              />
            </GroupBody>
          )}
        </SettingsGroup>
      ))}
      <Touchable role="button" onPress={add} style={shared.navRow}>
        <IconPlus size={18} color={stateColors.delivered} />
        <Text style={type.bodyStrong}>{t('digipeater.rules.add')}</Text>
      </Touchable>
    </>
  );
}

/** Rules are tried in the order in which they stand, and whoever changes one has rules of their own. */
function useSaveRules() {
  // Changes are functions because edits can follow one another quickly, such as the letters of an
  // alias. Each builds on the rules it is handed, where a list captured at render could undo the
  // edit before it.
  const save = useSaveGateway('digipeater');
  return (setting: string, told: string, change: (newest: readonly DigiRule[]) => readonly DigiRule[]) =>
    save(setting, told, ({ rules }) => ({ preset: 'custom', rules: renumbered(change(rules)) }));
}

/**
 * place counts from 0, as in the list, and is shown one higher.
 */
interface RuleHeadProps {
  readonly rule: DigiRule;
  readonly place: number;
  readonly isOpen: boolean;
  readonly onPress: () => void;
}

function RuleHead({ rule, place, isOpen, onPress }: RuleHeadProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Needed to name a rule's target channels, for which the rule holds only ids.
  const channels = useEngineValue(({ config }) => config.channels);
  return (
    <Touchable role="button" aria-expanded={isOpen} scaleTo={1} onPress={onPress} wash style={shared.groupRow}>
      <Text style={styles.place}>{place + 1}</Text>
      <View style={shared.rowText}>
        <Text style={[styles.match, !rule.enabled && styles.off]}>{ruleMatchText(rule)}</Text>
        <Text style={type.caption}>{whatItDoes(rule, channels, t)}</Text>
      </View>
      <Text aria-hidden style={styles.chevron}>
        {isOpen ? '⌃' : '⌄'}
      </Text>
    </Touchable>
  );
}

/**
 * The first thing that settles it wins: a rule that is off says just that, whatever its action,
 * and one that drops mentions neither wait nor channels.
 */
function whatItDoes(rule: DigiRule, channels: readonly Channel[], t: Translate): string {
  const { enabled, action, viscousMs, toChannelIds } = rule;
  if (!enabled) return t('digipeater.rule.does.off');
  if (action === 'drop') return t('digipeater.rule.does.drop');
  const seconds = Math.round(viscousMs / 1000);
  const repeats = viscousMs > 0 ? t('digipeater.rule.does.repeatAfter', { seconds }) : t('digipeater.rule.does.repeat');
  // No targets means that the rule repeats on the channel it heard, so there is no bridge to
  // mention.
  if (toChannelIds.length === 0) return repeats;
  // A channel that is no longer configured appears by its id. With a wait of 5,000 ms and two
  // targets, the line gives the 5 seconds first and then both names, joined by a comma.
  const names = toChannelIds.map((id) => channels.find((channel) => channel.id === id)?.name ?? id);
  return `${repeats} · ${t('digipeater.rule.bridged', { channel: names.join(', ') })}`;
}

const useStyles = makeStyles(({ colors, type }) => ({
  detail: { ...type.caption, marginHorizontal: 20, marginBottom: 10 },
  place: { ...type.dataStrong, minWidth: 16 },
  match: { ...type.monoStrong, fontSize: 13.5, color: colors.text },
  off: { opacity: 0.5 },
  chevron: { ...type.body, color: colors.neutral600 },
}));
