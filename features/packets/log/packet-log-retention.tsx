/*
 * Offers the choices of how long packets, trails and coverage are kept, and the button that
 * empties the packet log. A choice is saved to the config at once and read back from there, so the
 * rows hold no state of their own. Clearing uses the tools shared by the page and needs a second
 * press.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { ChoiceRow, GroupBody, SettingsGroup, Touchable, useShared, WideButton } from '../../../ui';
import { useSaveSetting } from '../../settings/save-setting';
import type { PacketLogTools } from './packet-log-tools';

/**
 * The setting is the key in the config, and words completes the keys of the texts. Being constant,
 * the table lets both be checked by type, so a new row needs its config field and its texts.
 */
const RETENTIONS = [
  { setting: 'packetLogDays', words: 'packets', days: [7, 30, 90] },
  { setting: 'trackDays', words: 'trails', days: [1, 7, 30] },
  { setting: 'coverageDays', words: 'coverage', days: [90, 365, 730] },
] as const;

/** How long the station remembers what it hears. */
export function Retentions() {
  const t = useT();
  return (
    <SettingsGroup title={t('packetLog.section.keep')} detail={t('packetLog.keep.note')}>
      {RETENTIONS.map((retention) => (
        <Retention key={retention.setting} {...retention} />
      ))}
    </SettingsGroup>
  );
}

/**
 * Stands for null in the config, which sets no limit, since the values of a choice row are text.
 * Picking "7" saves the number 7, picking this saves null.
 */
const ALL = 'all';

function Retention({ setting, words, days }: (typeof RETENTIONS)[number]) {
  const t = useT();
  const save = useSaveSetting();
  const current = useEngineValue(({ config }) => config[setting]);

  return (
    <ChoiceRow
      title={t(`packetLog.keep.${words}`)}
      detail={t(`packetLog.keep.${words}.detail`)}
      value={current === null ? ALL : String(current)}
      options={[
        ...days.map((count) => ({ value: String(count), label: `${count}D` })),
        { value: ALL, label: t('packetLog.keep.all') },
      ]}
      onChange={(picked) => save(setting, picked === ALL ? null : Number(picked), picked)}
    />
  );
}

/** Empties the log, if pressed twice. */
export function ClearPacketLog({ busy, run, stats, countAgain, tell }: PacketLogTools) {
  const shared = useShared();
  const t = useT();
  const clearPacketLog = useEngineValue((engine) => engine.clearPacketLog);
  const [confirming, setConfirming] = useState(false);
  const count = stats?.count ?? 0;

  async function clear() {
    const cleared = await clearPacketLog();
    // Counts again before telling, so the banner doesn't appear beside the old number.
    await countAgain();
    const title = t('packetLog.cleared', { count: cleared.toLocaleString() });
    tell({ tone: 'ok', title, detail: t('packetLog.cleared.detail') });
  }

  function onClear() {
    // The first press only arms the button, the second disarms it and goes on. The check below
    // still sees the value from before the press, because the setter takes effect with the next
    // render.
    setConfirming(!confirming);
    if (!confirming) return;
    tell(null);
    const failed = (error: Error) => tell({ tone: 'error', title: t('packetLog.clearFailed'), detail: error.message });
    void run('clear', () => clear().catch(failed));
  }

  return (
    <SettingsGroup title={t('packetLog.section.clear')} detail={t('packetLog.clear.note')}>
      <GroupBody>
        <WideButton
          label={confirming ? t('packetLog.clear.confirm', { count: count.toLocaleString() }) : t('packetLog.clear')}
          tone="danger"
          busy={busy === 'clear'}
          disabled={busy !== null || stats?.count === 0}
          onPress={onClear}
        />
        {confirming && (
          <Touchable role="button" hitSlop={8} onPress={() => setConfirming(false)} style={styles.cancel}>
            <Text style={shared.smallButtonText}>{t('packetLog.clear.cancel')}</Text>
          </Touchable>
        )}
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * Needs nothing from the theme, so a plain object will do.
 */
const styles = { cancel: { alignSelf: 'center', paddingVertical: 6 } } as const;
