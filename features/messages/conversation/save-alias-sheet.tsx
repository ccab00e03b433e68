/*
 * Gives a phone number a short name at the SMS gateway by sending it the gateway's own text
 * commands. The sheet looks up the number's present alias, the form renders the commands for
 * adding and removing as the user types and previews them, and useCommands sends them in order.
 * Its sending and problem state lives in AliasPage, above the keyed form, so it outlasts the form
 * being replaced halfway through a renaming. The sheet closes after the last command has gone
 * through and stays open when one fails.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { makeStyles, NameForm, onComputer, Sheet, useTheme } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { renderCommand } from '../../services/command-text';
import { aliasForNumber, type SmsAlias } from '../../services/sms-aliases';
import { type SmsGateway, useSmsAliases, useSmsGateway } from './sms-gateway';

const LONGEST_ALIAS = 10;

interface SaveAliasSheetProps {
  readonly visible: boolean;
  readonly number: string;
  readonly onClose: () => void;
}

/** Names a phone number with the SMS gateway, so that it can be texted by that name from any radio. */
export function SaveAliasSheet({ visible, number, onClose }: SaveAliasSheetProps) {
  const t = useT();
  const gateway = useSmsGateway();
  const alias = aliasForNumber(useSmsAliases(gateway), number);
  // Comes after the hooks, which React needs to run in the same order on each drawing.
  if (!gateway) return null;
  const title = t(alias ? 'saveAlias.title.change' : 'saveAlias.title.new', { number });
  return (
    <Sheet visible={visible} onClose={onClose} label={title} keyboard>
      <AliasPage title={title} gateway={gateway} alias={alias} number={number} onClose={onClose} />
    </Sheet>
  );
}

interface AliasPageProps {
  readonly title: string;
  readonly gateway: SmsGateway;
  /** The name that the number has now. */
  readonly alias: SmsAlias | null;
  readonly number: string;
  readonly onClose: () => void;
}

/** A renaming goes through a moment without an alias, in which the form begins anew and its commands go on. */
function AliasPage(props: AliasPageProps) {
  const commands = useCommands(props.gateway.callsign, props.onClose);
  // The key follows the alias, so a renaming from "bobby" to "rob" can pass through undefined, and
  // each step mounts a new form with its own starting name. The commands come from outside the key
  // and keep running.
  return <AliasForm key={props.alias?.name} {...props} commands={commands} />;
}

interface AliasFormProps extends AliasPageProps {
  readonly commands: Commands;
}

function AliasForm({ title, gateway, alias, number, commands, onClose }: AliasFormProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const [name, setName] = useState(alias?.name ?? '');
  const { sending, problem, setProblem, sendAll } = commands;
  const { addAlias, removeAlias } = gateway;
  // Rendered on each drawing, so the preview and what is sent are the same text.
  const add = renderCommand(addAlias, { name, number });
  // Uses the name the gateway knows now, not the typed one. It is null without an alias and falsy
  // when the gateway has no command for removing.
  const remove = alias && removeAlias && renderCommand(removeAlias, { name: alias.name, number });
  const renaming = alias !== null && alias.name !== name;

  function save() {
    // The keyboard's submit key calls this too and isn't held back by the disabled button.
    if (sending) return;
    // The old name goes first when renaming: "bobby" to "rob" sends the removal and then the
    // addition. Without a removal that can be rendered, the addition goes alone.
    if (add.ok) sendAll(renaming && remove?.ok ? [remove.text, add.text] : [add.text], 'saveAlias.problem.saveFailed');
    else setProblem(add.errors[0]?.message ?? t('saveAlias.problem.nameInvalid'));
  }

  return (
    <NameForm
      title={title}
      caption={
        alias
          ? t('saveAlias.caption.change', { name: alias.name })
          : t(onComputer() ? 'saveAlias.caption.new.computer' : 'saveAlias.caption.new')
      }
      field={{
        value: name,
        // Takes out whitespace and capitals while typing, so "Bob By" becomes "bobby" and the
        // field shows what will be sent.
        onChangeText: (typed) => setName(typed.replace(/\s/g, '').toLowerCase()),
        onSubmitEditing: save,
        placeholder: t('saveAlias.namePlaceholder'),
        autoCapitalize: 'none',
        maxLength: LONGEST_ALIAS,
      }}
      buttons={[
        { label: t('saveAlias.cancelButton'), onPress: onClose },
        ...(alias
          ? [
              {
                label: t('saveAlias.removeButton'),
                tone: 'danger' as const,
                disabled: sending,
                // Does nothing when the gateway has no removing command or when it can't be
                // rendered.
                onPress: () => remove?.ok && sendAll([remove.text], 'saveAlias.problem.removeFailed'),
              },
            ]
          : []),
        {
          label: t(sending ? 'saveAlias.sending' : alias ? 'saveAlias.renameButton' : 'saveAlias.saveButton'),
          tone: 'main',
          disabled: sending || name === '' || (alias !== null && !renaming),
          onPress: save,
        },
      ]}
    >
      {renaming && remove && (
        <>
          <Text style={type.caption}>{t('saveAlias.renameDetail')}</Text>
          <CommandPreview addressee={gateway.callsign} text={remove.text} />
        </>
      )}
      <CommandPreview
        addressee={gateway.callsign}
        text={add.text}
        note={t('saveAlias.note', { name: name || t('saveAlias.noteNameFallback') })}
      />
      {problem !== null && (
        <Text role="alert" style={styles.problem}>
          {problem}
        </Text>
      )}
    </NameForm>
  );
}

interface Commands {
  readonly sending: boolean;
  readonly problem: string | null;
  readonly setProblem: (problem: string) => void;
  readonly sendAll: (texts: readonly string[], failure: MessageKey) => void;
}

/** Hands commands to the gateway, each once the one before it is on its way, and then closes the sheet. */
function useCommands(callsign: string, onDone: () => void): Commands {
  const t = useT();
  const send = useEngineValue((engine) => engine.send);
  const [sending, setSending] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);

  async function sendAll(texts: readonly string[], failure: MessageKey) {
    setSending(true);
    setProblem(null);
    try {
      // Awaiting inside the loop keeps the order, and the first failure skips the remaining texts
      // as well as onDone. What was sent before it isn't taken back: a renaming that fails at its
      // second command has already sent the removal.
      for (const text of texts) await send(callsign, text);
      onDone();
    } catch {
      // The caller's message is shown whatever the cause was; the error itself isn't used.
      setProblem(t(failure));
    } finally {
      // Runs after success and failure alike, so the buttons can be used again for another
      // attempt.
      setSending(false);
    }
  }

  return { sending, problem, setProblem, sendAll };
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  problem: { ...type.secondary, color: stateColors.failed },
}));
