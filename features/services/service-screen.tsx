/*
 * Shows one service in one of two layouts: its introduction, last answer and commands, or the form
 * of a single command. The route gives the id and, if wanted, a command and a prefill; the id of
 * the open command then decides the layout. Messages come from the thread of the service's
 * callsign and feed both the answer and the saved names of the SMS form. Sending or going back
 * closes the form, and a sent text message can lead on to the conversation with its recipient.
 */
import { useFocusEffect, useLocalSearchParams, useRouter } from 'expo-router';
import { useCallback, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { smsThreadIdFor } from '../../storage';
import {
  Group,
  IconChevron,
  makeStyles,
  onHardwareBack,
  routeParam,
  SectionHeading,
  Touchable,
  useShared,
  useTheme,
} from '../../ui';
import { useActiveThread } from '../threads/active-thread';
import { useThreadMessages } from '../threads/thread-messages';
import { CommandForm } from './command-form';
import { findCommand } from './command-text';
import type { ServiceCommand, ServiceManifest } from './manifest';
import { commandStatus } from './manifest-issues';
import { ServiceAlerts } from './service-alerts';
import { ServiceAnswer } from './service-answer';
import { ServiceFrame } from './service-frame';
import { ServiceIntro } from './service-intro';
import { ServiceMark } from './service-mark';
import { deriveSmsAliases } from './sms-aliases';
import { useService } from './use-services';
import { WINLINK_SERVICE, winlinkAddress } from './winlink-address';

/** Any service of the directory: what it has said last, and a form for each of its commands. */
export function ServiceScreen() {
  const styles = useStyles();
  const t = useT();
  const params = useLocalSearchParams();
  const [id, command, prefill] = [params.id, params.command, params.prefill].map(routeParam);
  // A missing id is looked up as an empty one. Whatever yields no manifest ends in the message
  // about an unknown service.
  const manifest = useService(id ?? '');
  if (manifest) {
    // The key mounts the service afresh when the id, command or prefill changes, since the open
    // command is read from the route only on mounting. Without it, a second link to the same
    // service would keep the form of the first. Encoding the array keeps its parts apart, where
    // simply joining them could make two links look alike.
    return (
      <Service key={JSON.stringify([id, command, prefill])} manifest={manifest} asked={command} prefill={prefill} />
    );
  }
  return (
    <ServiceFrame title={t('service.title')}>
      <Text style={styles.unknown}>{t('service.unknownService')}</Text>
    </ServiceFrame>
  );
}

interface ServiceProps {
  readonly manifest: ServiceManifest;
  /** The command whose form is open at first. */
  readonly asked?: string;
  readonly prefill?: string;
}

function Service({ manifest, asked = '', prefill = '' }: ServiceProps) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  const router = useRouter();
  // Shown as the subtitle and given to the form as addressee. The thread below still goes by the
  // callsign, even where the two differ.
  const address = useAddress(manifest);
  const threadId = `service:${manifest.callsign}`;
  const messages = useThreadMessages(threadId);
  // Empty means the list of commands. An id that `findCommand` doesn't know gives null and shows
  // the list too, so a link to an unknown command does no harm.
  const [openId, setOpenId] = useState(asked);
  const command = findCommand(manifest, openId);
  useActiveThread(threadId);

  // A boolean, so that the effect below is set up again only when a form opens or closes, not
  // whenever the command object is a new one.
  const hasForm = command !== null;
  useFocusEffect(
    useCallback(() => {
      // With no form open the back button keeps its usual meaning and leaves the screen. With one
      // open, returning true tells the system that the press is dealt with, so it closes only the
      // form. What `onHardwareBack` returns serves as the cleanup when the screen loses focus.
      if (!hasForm) return;
      return onHardwareBack(() => {
        setOpenId('');
        return true;
      });
    }, [hasForm]),
  );

  // Called without text when the user goes back, and with the sent text by the form. The form
  // closes first in both cases, so whoever returns from the conversation finds the list of
  // commands. When no conversation belongs to the text, the screen stays.
  function leaveForm(sent?: string) {
    setOpenId('');
    // Text messages to phones have conversations of their own.
    const conversation = sent === undefined ? null : smsThreadIdFor(address, sent);
    if (conversation !== null) router.push({ pathname: '/thread/[id]', params: { id: conversation } });
  }

  // Made once for both layouts and kept above the part that scrolls, which is why the intro below
  // is told to hide its own.
  const alerts = <ServiceAlerts service={manifest.id} style={[shared.column, styles.alerts]} />;
  // The prefill belongs to the command that the link asked for. If a link opens `a` with a prefill
  // and the user goes back and picks `b`, then `openId` differs from `asked` and the form of `b`
  // gets no prefill.
  if (command) {
    // Only the SMS service has saved names, read from its own messages. The array is new on each
    // render, so sorting it in place below changes nothing shared.
    const savedNames = manifest.id === 'sms' ? deriveSmsAliases(messages).map(({ name }) => name) : [];
    return (
      <ServiceFrame title={manifest.name} subtitle={address} isAddress onBack={() => leaveForm()}>
        {alerts}
        <CommandForm
          key={command.id}
          command={command}
          addressee={address}
          prefill={openId === asked ? prefill : ''}
          savedNames={savedNames.sort()}
          onSent={leaveForm}
        />
      </ServiceFrame>
    );
  }
  return (
    <ServiceFrame title={manifest.name} subtitle={address} isAddress>
      {alerts}
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <View style={shared.block}>
          <ServiceIntro manifest={manifest} address={address} hideAlerts />
        </View>
        <ServiceAnswer manifest={manifest} messages={messages} />
        <SectionHeading label={t('ota.fork.question')} />
        <Group style={styles.commands} inset={16}>
          {manifest.commands.map((one) => (
            <CommandRow key={one.id} manifest={manifest} command={one} onPress={() => setOpenId(one.id)} />
          ))}
        </Group>
      </ScrollView>
    </ServiceFrame>
  );
}

/**
 * Only the Winlink service can have an address other than its callsign; an empty or missing one
 * falls back to the callsign.
 */
function useAddress({ id, callsign }: ServiceManifest): string {
  const winlink = useEngineValue(({ registry, config }) => winlinkAddress(registry, config.winlinkAddress));
  return (id === WINLINK_SERVICE && winlink) || callsign;
}

interface CommandRowProps {
  readonly manifest: ServiceManifest;
  readonly command: ServiceCommand;
  readonly onPress: () => void;
}

/**
 * The status is asked for with the manifest and the command together, so the mark can differ from
 * row to row within one service.
 */
function CommandRow({ manifest, command, onPress }: CommandRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <Touchable role="button" wash scaleTo={1} onPress={onPress} style={styles.command}>
      <View style={styles.texts}>
        <View style={styles.label}>
          <Text style={[type.bodyStrong, styles.shrinks]}>{command.label}</Text>
          {commandStatus(manifest, command) === 'unverified' && <ServiceMark label={t('services.unconfirmed')} />}
        </View>
        {command.description !== '' && <Text style={type.secondary}>{command.description}</Text>}
      </View>
      <IconChevron />
    </Touchable>
  );
}

/**
 * The group has no side padding and each command row brings its own 16, so the touch area reaches
 * the edges of the group while the texts line up with its inset.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  alerts: { paddingHorizontal: 14, paddingBottom: 8 },
  unknown: { ...type.body, color: colors.neutral700, paddingHorizontal: 24, paddingVertical: 20 },
  commands: { marginHorizontal: 14, paddingHorizontal: 0 },
  command: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 12 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  label: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  shrinks: { flexShrink: 1 },
}));
