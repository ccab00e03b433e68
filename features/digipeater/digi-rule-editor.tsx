/*
 * Shows the controls for a single digipeater rule and reports each change to its parent as a
 * partial rule. It keeps no copy of the rule: a choice shows its new value once the parent passes
 * the changed rule back in. The alias field is the exception, as it holds its own text while it is
 * typed in. Moving and removing are left to the parent too, which also tells whether the rule
 * stands first or last.
 */
import { type ReactNode, useRef } from 'react';
import { Text, TextInput, View } from 'react-native';
import { type DigiRule, digiAllRfChannels } from '../../config/digipeater-settings';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import type { Channel } from '../../links/channels/channel';
import {
  capitals,
  FieldHeading,
  makeStyles,
  SmallButton,
  StackedChips,
  StackedChoice,
  TapSwitch,
  usePendingEdit,
  useShared,
  useTheme,
} from '../../ui';
import { MAX_HOPS_EVER } from './digi-rules';

/**
 * The parent must merge the change given to onEdit into the rule, since it holds just the field
 * that was touched. A step of -1 moves the rule towards the start of the list, 1 towards its end.
 */
interface DigiRuleEditorProps {
  readonly rule: DigiRule;
  readonly isFirst: boolean;
  readonly isLast: boolean;
  readonly onEdit: (change: Partial<DigiRule>) => void;
  readonly onMove: (step: 1 | -1) => void;
  readonly onRemove: () => void;
}

/**
 * Counted from 1, as strings, because the choice compares strings; the chosen one is turned back
 * into a number before it is reported.
 */
const HOPS = Array.from({ length: MAX_HOPS_EVER }, (_, i) => String(i + 1));
/**
 * In milliseconds; 0 stands for no wait and gets a label of its own, while 5,000 is shown as 5
 * seconds.
 */
const WAITS = [0, 5_000, 10_000];

/** Everything that makes up a rule. Each change holds at once. */
export function DigiRuleEditor({ rule, isFirst, isLast, onEdit, onMove, onRemove }: DigiRuleEditorProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const radios = useEngineValue(({ config }) => config.channels);
  const { aliasType, maxHops, action, viscousMs, fromChannelIds, toChannelIds, enabled } = rule;
  // Channels that are switched off stay in the list with a suffix to their name, so a rule that
  // refers to one still shows it and can be changed.
  const optionsOf = (channels: readonly Channel[]) =>
    channels.map((channel) => ({
      value: channel.id,
      label: channel.enabled ? channel.name : t('channel.offSuffix', { name: channel.name }),
    }));
  // Serves both channel lists: a rule may listen on any of these, but only those that may transmit
  // are offered as targets. An empty selection means any channel for listening and the same
  // channel for sending.
  const hearing = digiAllRfChannels(radios);
  // The hops show only for a widening alias and the wait only for a repeating rule. Hiding them
  // doesn't reset them: a rule switched to drop and back to repeat still has its earlier
  // viscousMs.
  return (
    <View style={styles.editor}>
      <Alias alias={rule.alias} onChange={(alias) => onEdit({ alias })} />
      <Explained by={t(`digipeater.rule.aliasType.${aliasType}.detail`)}>
        <StackedChoice
          title={t('digipeater.rule.aliasType')}
          value={aliasType}
          options={(['widen', 'exact'] as const).map((value) => ({
            value,
            label: t(`digipeater.rule.aliasType.${value}`),
          }))}
          onChange={(chosen) => onEdit({ aliasType: chosen })}
        />
      </Explained>
      {aliasType === 'widen' && (
        <Explained by={t('digipeater.rule.maxHops.detail')}>
          <StackedChoice
            title={t('digipeater.rule.maxHops')}
            value={String(maxHops)}
            options={HOPS.map((value) => ({ value, label: value }))}
            onChange={(hops) => onEdit({ maxHops: Number(hops) })}
          />
        </Explained>
      )}
      <StackedChoice
        title={t('digipeater.rule.action')}
        value={action}
        options={(['repeat', 'drop'] as const).map((value) => ({ value, label: t(`digipeater.rule.action.${value}`) }))}
        onChange={(chosen) => onEdit({ action: chosen })}
      />
      {action === 'repeat' && (
        <Explained by={t('digipeater.rule.viscous.detail')}>
          <StackedChoice
            title={t('digipeater.rule.viscous')}
            value={String(viscousMs)}
            options={WAITS.map((ms) => ({
              value: String(ms),
              label:
                ms === 0
                  ? t('digipeater.rule.viscous.off')
                  : t('digipeater.rule.viscous.seconds', { count: ms / 1000 }),
            }))}
            onChange={(ms) => onEdit({ viscousMs: Number(ms) })}
          />
        </Explained>
      )}
      <StackedChips
        title={t('digipeater.rule.fromChannel')}
        anyLabel={t('digipeater.rule.channel.any')}
        values={fromChannelIds}
        options={optionsOf(hearing)}
        onChange={(ids) => onEdit({ fromChannelIds: ids })}
      />
      <StackedChips
        title={t('digipeater.rule.toChannel')}
        anyLabel={t('digipeater.rule.channel.same')}
        values={toChannelIds}
        options={optionsOf(hearing.filter(({ isTransmit }) => isTransmit))}
        onChange={(ids) => onEdit({ toChannelIds: ids })}
      />
      <View style={styles.enabled}>
        <Text style={type.bodyStrong}>{t('digipeater.rule.enabled')}</Text>
        <TapSwitch label={t('digipeater.rule.enabled')} value={enabled} onChange={(on) => onEdit({ enabled: on })} />
      </View>
      <View style={styles.actions}>
        <SmallButton label={t('digipeater.rule.moveUp')} disabled={isFirst} onPress={() => onMove(-1)} />
        <SmallButton label={t('digipeater.rule.moveDown')} disabled={isLast} onPress={() => onMove(1)} />
        <SmallButton tone="danger" label={t('digipeater.rules.remove')} onPress={onRemove} />
      </View>
    </View>
  );
}

/** Saved with every letter, so the field keeps its own text: what comes back of it may be a letter behind. */
function Alias({ alias, onChange }: { readonly alias: string; readonly onChange: (alias: string) => void }) {
  // The input is uncontrolled: alias only fills it at first, and later values of the prop don't
  // overwrite what is being typed.
  const shared = useShared();
  const t = useT();
  // A ref rather than state, as nothing needs to be drawn again when it changes, and the commit
  // callback can read the latest text from it.
  const text = useRef(alias);
  const edit = usePendingEdit(() => onChange(text.current));
  const label = t('digipeater.rule.alias');
  return (
    <Explained by={t('digipeater.rule.alias.detail')}>
      <View>
        <FieldHeading strong label={label} />
        <TextInput
          aria-label={label}
          defaultValue={alias}
          placeholder="WIDE"
          autoCorrect={false}
          spellCheck={false}
          style={shared.input}
          {...capitals((typed) => {
            // Has to come before the commit, whose callback reads the ref. The other way round,
            // typing the last letter of "wide" could save "WID" instead of "WIDE".
            text.current = typed.toUpperCase();
            edit.edited();
            edit.commit();
          })}
        />
      </View>
    </Explained>
  );
}

/**
 * Sets a control and its explanation closer together than the editor sets its entries: a gap of 6
 * against 16.
 */
function Explained({ by, children }: { readonly by: string; readonly children: ReactNode }) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.explained}>
      {children}
      <Text style={type.caption}>{by}</Text>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  editor: { gap: 16, paddingVertical: 4 },
  explained: { gap: 6 },
  enabled: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
}));
