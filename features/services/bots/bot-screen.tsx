/*
 * Gives the screens of bots their common page: a frame with buttons in its head, an introduction
 * and then the bot's own controls. BotPage looks up the service and hands its manifest to a render
 * function, so the controls are built only when there is a manifest. BotScreen puts the
 * conversation on top of that: it derives the thread from the manifest's callsign, reads its
 * messages and passes both to the given component.
 */
import { useRouter } from 'expo-router';
import type { ComponentType, ReactNode } from 'react';
import { KeyboardAvoidingView, ScrollView, Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Message } from '../../../storage';
import { makeStyles, Touchable, useShared } from '../../../ui';
import { CommandVisibilityToggle } from '../../delivery/command-preview';
import { useActiveThread } from '../../threads/active-thread';
import { useThreadMessages } from '../../threads/thread-messages';
import type { ServiceManifest } from '../manifest';
import { ServiceFrame } from '../service-frame';
import { ServiceIntro } from '../service-intro';
import { useService } from '../use-services';

export interface BotProps {
  readonly manifest: ServiceManifest;
  /** The conversation with the bot. All that its screen shows is read from there. */
  readonly messages: readonly Message[];
}

interface BotPageProps {
  /** The id of the service. */
  readonly service: string;
  readonly title: string;
  readonly subtitle: string;
  /** Stands alone when the directory lacks the service. */
  readonly missing: string;
  readonly notesInTip?: boolean;
  /** Where messages go, when it isn't the service's callsign. */
  readonly address?: string | null;
  readonly children: (manifest: ServiceManifest) => ReactNode;
}

/** What stands around the controls of a bot. */
export function BotPage({ service, title, subtitle, missing, notesInTip, address, children }: BotPageProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const manifest = useService(service);
  // The commands button opens the page of the service, so it needs a manifest. The visibility
  // toggle stays even when the service is missing.
  const head = (
    <View style={styles.end}>
      <CommandVisibilityToggle />
      {manifest && (
        <Touchable
          role="button"
          hitSlop={8}
          style={shared.miniButton}
          onPress={() => router.push({ pathname: '/service/[id]', params: { id: service } })}
        >
          <Text style={shared.miniButtonText}>{t('bot.commands')}</Text>
        </Touchable>
      )}
    </View>
  );
  // With "handled", a tap on a control counts while the keyboard is open; by default the first tap
  // would only close the keyboard.
  return (
    <ServiceFrame title={title} subtitle={subtitle} end={head}>
      {manifest ? (
        <KeyboardAvoidingView behavior="padding" style={shared.list}>
          <ScrollView
            style={shared.list}
            contentContainerStyle={shared.listContent}
            keyboardShouldPersistTaps="handled"
          >
            <View style={shared.block}>
              <ServiceIntro manifest={manifest} notesInTip={notesInTip} address={address} />
            </View>
            {children(manifest)}
          </ScrollView>
        </KeyboardAvoidingView>
      ) : (
        <Text style={styles.missing}>{missing}</Text>
      )}
    </ServiceFrame>
  );
}

interface BotScreenProps extends Omit<BotPageProps, 'children'> {
  /**
   * A component and not a finished element, because its manifest and messages are known only
   * further down.
   */
  readonly content: ComponentType<BotProps>;
}

/** The page of a bot whose answers the station understands. */
export function BotScreen({ content, ...page }: BotScreenProps) {
  // Bot is a component of its own because its hooks need the manifest. Called straight from this
  // function, they would run on some renders of the page and not on others.
  return <BotPage {...page}>{(manifest) => <Bot manifest={manifest} content={content} />}</BotPage>;
}

interface BotContentProps extends Pick<BotScreenProps, 'content'> {
  readonly manifest: ServiceManifest;
}

function Bot({ manifest, content: Content }: BotContentProps) {
  // For the callsign N0CALL this gives "service:N0CALL". Both hooks below must get the same id, or
  // the messages shown would be those of another thread than the active one.
  const threadId = `service:${manifest.callsign}`;
  const messages = useThreadMessages(threadId);
  useActiveThread(threadId);
  return <Content manifest={manifest} messages={messages} />;
}

const useStyles = makeStyles(({ colors, type }) => ({
  end: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  missing: { ...type.body, color: colors.neutral700, paddingHorizontal: 24, paddingVertical: 20 },
}));
