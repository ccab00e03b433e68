import { useRouter } from 'expo-router';
import type { ComponentType } from 'react';
import { KeyboardAvoidingView, ScrollView, Text, View } from 'react-native';
import type { ServiceManifest } from '../../../engine/features/services';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/i18n-provider';
import type { Message } from '../../../storage';
import { makeStyles, Touchable, useShared } from '../../../ui';
import { useActiveThread } from '../../messages/active-thread';
import { CommandVisibilityToggle } from '../../messages/command-preview';
import { useThreadMessages } from '../../messages/thread-messages';
import { ServiceFrame } from '../service-frame';
import { ServiceIntro } from '../service-intro';

export interface BotProps {
  readonly manifest: ServiceManifest;
  /** The conversation with the bot. All that its screen shows is read from there. */
  readonly messages: readonly Message[];
}

export interface BotScreenProps {
  /** The id of the service. */
  readonly service: string;
  readonly title: string;
  readonly subtitle: string;
  /** Stands alone when the directory lacks the service. */
  readonly missing: string;
  readonly notesInTip?: boolean;
  readonly content: ComponentType<BotProps>;
}

/** The page of a bot whose answers the station understands. */
export function BotScreen({ service, title, subtitle, missing, notesInTip, content }: BotScreenProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const manifest = useEngineValue(({ registry }) => registry.get(service));
  const head = (
    <View style={styles.end}>
      <CommandVisibilityToggle />
      <Touchable
        role="button"
        hitSlop={8}
        style={shared.miniButton}
        onPress={() => router.push({ pathname: '/service/[id]', params: { id: service } })}
      >
        <Text style={shared.miniButtonText}>{t('bot.commands')}</Text>
      </Touchable>
    </View>
  );
  return (
    <ServiceFrame title={title} subtitle={subtitle} end={head}>
      {manifest ? (
        <Bot manifest={manifest} notesInTip={notesInTip} content={content} />
      ) : (
        <Text style={styles.missing}>{missing}</Text>
      )}
    </ServiceFrame>
  );
}

interface FoundBotProps extends Pick<BotScreenProps, 'notesInTip' | 'content'> {
  readonly manifest: ServiceManifest;
}

function Bot({ manifest, notesInTip, content: Content }: FoundBotProps) {
  const shared = useShared();
  const threadId = `service:${manifest.callsign}`;
  const messages = useThreadMessages(threadId);
  useActiveThread(threadId);
  return (
    <KeyboardAvoidingView behavior="padding" style={shared.list}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <View style={shared.block}>
          <ServiceIntro manifest={manifest} notesInTip={notesInTip} />
        </View>
        <Content manifest={manifest} messages={messages} />
      </ScrollView>
    </KeyboardAvoidingView>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  end: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  missing: { ...type.body, color: colors.neutral700, paddingHorizontal: 24, paddingVertical: 20 },
}));
