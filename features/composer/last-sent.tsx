/*
 * Shows the outcome of the last attempt to send. A refusal is an alert with its reason. A sent
 * packet gets the channels that took it, those that failed, and the copies heard since, which a
 * hook looks up from the result. Once the log has the packet, a link to its page appears.
 */
import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { channelById } from '../../links/channels/channel';
import type { PacketCopy } from '../../storage';
import { GroupBody, makeStyles, SettingsGroup, Touchable, useAnnounce, useClock, useShared, useTheme } from '../../ui';
import { copyOffsetLabel } from '../packets/packet-copies';
import type { LastResult } from './use-packet-sender';
import { useSentPacket } from './use-sent-packet';

/** What became of the packet: who took it, and who was heard to repeat it. */
export function LastSent({ result }: { readonly result: LastResult }) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  // A component of its own, so the lookup and the announcement run only for a packet that was
  // sent.
  if (result.kind === 'sent') return <Sent result={result} />;
  return (
    <View role="alert" style={[shared.errorBlock, styles.refused]}>
      <Text style={styles.refusedTitle}>{t('composer.result.notSent')}</Text>
      <Text style={shared.errorText}>{result.reason}</Text>
    </View>
  );
}

function Sent({ result }: { readonly result: Extract<LastResult, { kind: 'sent' }> }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const { clockSeconds } = useClock();
  const channels = useEngineValue(({ config }) => config.channels);
  const { at, accepted, failed } = result;
  // The log entry and the copies turn up after sending, so this part is first drawn without them.
  const { logged, copies } = useSentPacket(result);
  // A channel that is no longer configured is shown by its id.
  const nameOf = (id: string) => channelById(channels, id)?.name ?? id;

  function copyText({ receivedAt, transportId, path, qConstruct, igate }: PacketCopy): string {
    // Empty parts are left out, so no stray commas or dots appear. A copy with only a path of
    // N7DIG*, heard 3000 ms after sending on tnc, reads "+3.0s · tnc · N7DIG*".
    const via = [path, qConstruct, igate].filter(Boolean).join(',');
    return [copyOffsetLabel(receivedAt - at), nameOf(transportId), via].filter(Boolean).join(' · ');
  }

  const sent = t('composer.result.sent', { time: clockSeconds(at), channels: accepted.map(nameOf).join(', ') });
  // Used both for the lines on the page and for the announcement, which keeps the two the same.
  const refusal = ({ transportId, error }: (typeof failed)[number]) =>
    t('composer.result.refused', { channel: nameOf(transportId), error });
  // One text for the sending and its failures together. Copies are not part of it, as they appear
  // later, inside an element with the status role that announces its own changes.
  useAnnounce([sent, ...failed.map(refusal)].join(' '));

  return (
    <SettingsGroup title={t('composer.result.title')}>
      <GroupBody>
        <View style={styles.lines}>
          <Text style={type.secondary}>{sent}</Text>
          {failed.map((one) => (
            <Text key={one.transportId} style={shared.errorText}>
              {refusal(one)}
            </Text>
          ))}
          <View role="status" style={styles.lines}>
            <Text style={type.bodyStrong}>
              {copies.length > 0 ? t('composer.result.heard', { count: copies.length }) : t('composer.result.notHeard')}
            </Text>
            {copies.map((copy) => (
              <Text key={copy.id} selectable style={styles.copy}>
                {copyText(copy)}
              </Text>
            ))}
          </View>
        </View>
        <View style={styles.toLog}>
          {logged && (
            <Touchable
              role="link"
              style={shared.miniButton}
              onPress={() => router.push({ pathname: '/packet/[id]', params: { id: String(logged.id) } })}
            >
              <Text style={shared.miniButtonText}>{t('composer.result.open')}</Text>
            </Touchable>
          )}
        </View>
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * The cast on copy is there because overflowWrap is a web property that React Native's style types
 * don't know. It lets a long packet line break anywhere.
 */
const useStyles = makeStyles(({ stateColors, type }) => ({
  refused: { marginTop: 8 },
  refusedTitle: { ...type.bodyStrong, color: stateColors.failed },
  lines: { gap: 6 },
  copy: { ...type.packet, overflowWrap: 'anywhere' } as object,
  // The log takes a moment to have the packet, and the buttons below stay where they are.
  toLog: { alignItems: 'flex-start', minHeight: 28 },
}));
