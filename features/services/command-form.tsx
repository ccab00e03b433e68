/*
 * Shows a command as a form, previews the exact packet and sends it. The typed values are the only
 * input state; text, errors and room left are worked out from them by `renderCommand` on each
 * render, so the preview and what is sent come from the same result. A press on the send button
 * runs `submit`, which hands the text to the engine and then reports it through `onSent`.
 */
import { useState } from 'react';
import { KeyboardAvoidingView, ScrollView, Text, View } from 'react-native';
import { formatAddressee } from '../../core';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles, radius, SectionHeading, Touchable, useShared, useTheme } from '../../ui';
import { CommandField } from './command-field';
import { commandRequestsAck, initialValues, renderCommand } from './command-text';
import type { ServiceCommand } from './manifest';

interface CommandFormProps {
  readonly command: ServiceCommand;
  readonly addressee: string;
  /** For the first field. */
  readonly prefill: string;
  /** What the service knows phone numbers by. */
  readonly savedNames: readonly string[];
  /**
   * Called once `send` has resolved, with the text that was sent, and not called when it fails.
   */
  readonly onSent: (text: string) => void;
}

/** A command with its fields, and the packet that they make. */
export function CommandForm({ command, addressee, prefill, savedNames, onSent }: CommandFormProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const send = useEngineValue((engine) => engine.send);
  // Runs on the first render only, so a later change of `command` or `prefill` doesn't reach the
  // values; another command needs a fresh mount, for example through `key`. The prefill is spread
  // last and so beats a default: a first field preset to `today` starts as `friday` when that is
  // the prefill. An empty prefill or a command without fields changes nothing.
  const [values, setValues] = useState(() => {
    const [first] = command.fields;
    return { ...initialValues(command), ...(first && prefill !== '' && { [first.name]: prefill }) };
  });
  const [sending, setSending] = useState(false);
  const rendered = renderCommand(command, values);
  const requestAck = commandRequestsAck(command);
  const { ok, text, errors } = rendered;

  // If `send` rejects, `onSent` is skipped, `finally` frees the button and the rejection goes on
  // to `detached`. The values stay as typed, so the user can press again. `text` belongs to the
  // render of the press, so edits made during the wait change neither the message nor what
  // `onSent` gets.
  async function submit() {
    // Set before the await, so that the button is disabled while the message is being handed over.
    setSending(true);
    try {
      await send(addressee, text, { requestAck });
      onSent(text);
    } finally {
      setSending(false);
    }
  }

  return (
    <KeyboardAvoidingView behavior="padding" style={shared.list}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <View style={[shared.block, styles.form]}>
          <View style={styles.head}>
            <Text role="heading" aria-level={2} style={type.bodyStrong}>
              {command.label}
            </Text>
            {command.description !== '' && <Text style={type.secondary}>{command.description}</Text>}
          </View>
          {command.fields.map((field) => (
            <CommandField
              key={field.name}
              field={field}
              value={values[field.name] ?? ''}
              error={errors.find((error) => error.field === field.name)?.message ?? null}
              choices={field.type === 'phoneOrName' ? savedNames : []}
              onChange={(value) => setValues({ ...values, [field.name]: value })}
            />
          ))}
          {command.fields.length === 0 && <Text style={type.secondary}>{t('service.noInputCommand')}</Text>}
        </View>
        <SectionHeading label={t('service.exactlySent')} />
        <View style={shared.block}>
          <Text selectable style={styles.packet}>
            {`:${formatAddressee(addressee)}:${text}`}
          </Text>
          <Room rendered={rendered} requestAck={requestAck} />
          <Touchable
            role="button"
            aria-busy={sending}
            disabled={!ok || sending}
            style={[styles.send, (!ok || sending) && styles.faded]}
            onPress={() => detached('service.send', submit())}
          >
            <Text style={styles.sendText}>{t(sending ? 'service.sending' : 'common.send')}</Text>
          </Touchable>
        </View>
      </ScrollView>
    </KeyboardAvoidingView>
  );
}

/**
 * `remaining` drops below zero when the text is too long, and its sign is turned for display: -5
 * reads as 5 over. Without a requested ack, a suffix and a note about retries are added.
 */
interface RoomProps {
  readonly rendered: ReturnType<typeof renderCommand>;
  readonly requestAck: boolean;
}

/** How much more a message takes. */
function Room({ rendered: { remaining, tooLong }, requestAck }: RoomProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <>
      <Text style={[type.caption, tooLong && styles.over]}>
        <Text>
          {tooLong ? t('service.charsOver', { count: -remaining }) : t('service.charsLeft', { count: remaining })}
        </Text>
        {!requestAck && t('service.noAckSuffix')}
      </Text>
      {!requestAck && <Text style={type.caption}>{t('service.noRetryNote')}</Text>}
    </>
  );
}

const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  form: { gap: 16 },
  head: { gap: 2 },
  packet: { ...type.packet, padding: 12, borderRadius: radius.control, backgroundColor: colors.surface },
  over: { color: stateColors.failed },
  send: {
    minHeight: 46,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.control,
    backgroundColor: colors.brand500,
  },
  sendText: { ...type.button, color: colors.onBrand },
  faded: { opacity: 0.45 },
}));
