/*
 * Writes mail through Winlink, either as a new mail to an address or as an answer to a numbered
 * mail of the current list. `answered` decides between them: when set, the body goes out as a job
 * behind the reply command, otherwise through `service.sendMail`. A press on REPLY arrives as the
 * `reply` prop and is taken over while rendering. When another list comes, a numbered answer turns
 * into a new mail. The typed text is cleared only after the service has accepted it.
 */
import { useEffect, useRef, useState } from 'react';
import { Text, type TextInput, View } from 'react-native';
import { detached } from '../../foundation/detached';
import { type Translate, useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import { makeStyles, SectionHeading, useShared, useTheme } from '../../ui';
import { CommandPreview } from '../delivery/command-preview';
import { SendStatus } from '../delivery/send-status';
import { CommandButton } from '../services/command-button';
import { findCommand, renderCommand } from '../services/command-text';
import { replySubject } from '../threads/email-text';
import { Field } from './field';
import { SmallButton } from './small-button';
import type { DeskProps, Reply } from './use-winlink-desk';
import { bodyLines, replyJob } from './winlink-job';

/**
 * A reply that certainly has a number; in a plain `Reply` it may be null.
 */
interface ListedReply extends Reply {
  readonly number: number;
  /** The list that the number counts for. */
  readonly listedAt: number | null;
}

interface SendSectionProps extends DeskProps {
  /** Whom the page was opened to write to. */
  readonly to: string;
  /** Another object for each press on REPLY. */
  readonly reply: Reply | null;
}

export function SendSection({ desk, to: firstTo, reply }: SendSectionProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { commands, service, manifest, address } = desk;
  const listedAt = desk.state.inbox?.at ?? null;
  // The prop only gives the first value. Changing it later doesn't touch the recipient.
  const [to, setTo] = useState(firstTo);
  const [subject, setSubject] = useState('');
  const [body, setBody] = useState('');
  const [answered, setAnswered] = useState<ListedReply | null>(null);
  // The reply object handled last, compared by identity, so a second REPLY on the same mail is
  // noticed too.
  const [taken, setTaken] = useState(reply);
  const field = useRef<TextInput>(null);

  // Leaves the body alone, so text already written survives the change from an answer to a new
  // mail.
  function answerAsNewMail({ from, subject }: Reply) {
    setAnswered(null);
    setTo(from);
    // The cut includes the prefix: of a subject with 40 characters, the first 26 remain behind
    // "Re: ". An empty subject stays empty instead of becoming a bare "Re: ".
    setSubject(subject === '' ? '' : `Re: ${subject}`.slice(0, 30));
  }

  // Setting state while rendering lets React start over before anything outdated is shown.
  // `setTaken` has to be part of it, or the condition would hold again on each pass.
  if (reply !== taken) {
    setTaken(reply);
    // `!= null` also covers a `reply` that is null itself, and lets the number 0 through.
    if (reply?.number != null) setAnswered({ ...reply, number: reply.number, listedAt });
    else if (reply) answerAsNewMail(reply);
  } else if (answered && answered.listedAt !== listedAt) {
    // The number means another mail by now.
    answerAsNewMail(answered);
  }
  // Runs after rendering, when the ref points to the message field.
  useEffect(() => {
    if (reply) field.current?.focus();
  }, [reply]);

  const command = findCommand(manifest, 'send');
  const line = command && renderCommand(command, { recipient: to, message: body });
  // Whether the mail fits into a single command: it could be rendered, isn't too long and has no
  // line breaks.
  const isLine = line !== null && !line.tooLong && !/[\r\n]/.test(body);
  const lines = bodyLines(body).length;
  // Includes `isLine`, so `line` can't be null where the remaining characters and the preview are
  // shown.
  const isShort = !answered && subject.trim() === '' && isLine;
  // For example, the body "a", a line break, "b" without a subject doesn't fit a single command,
  // so sending waits until a subject is typed.
  const needsSubject = !answered && subject.trim() === '' && !isLine && body.trim() !== '';
  // An answer needs only a body, since its recipient and subject come from the mail it answers.
  const canSend = lines > 0 && (answered !== null || (to.trim() !== '' && !needsSubject));

  // Clears the last problem first. Each failure returns early and so leaves the fields as they are
  // for another try.
  async function onSendMessage() {
    commands.say(null);
    if (answered) {
      const text = commands.render('reply', { number: String(answered.number) });
      if (text === null) return;
      const mail = { address: answered.from, subject: replySubject(answered.subject), body };
      if (!(await service.startJob(replyJob(text, answered.from, body, timeOfDay()), mail))) return;
    } else {
      // Null means accepted; anything else is a problem to show.
      const problem = await service.sendMail({ address: to.trim(), subject, body });
      if (problem !== null) {
        commands.say(problemText(problem, t));
        return;
      }
    }
    // The recipient stays, so another mail to the same address can follow.
    setBody('');
    setSubject('');
    setAnswered(null);
  }

  return (
    <>
      <SectionHeading
        label={t('winlink.send.heading')}
        info={{ text: t('winlink.send.info'), placement: 'winlink-send' }}
      />
      <View style={shared.block}>
        {answered ? (
          <View style={styles.reply}>
            <Text style={[type.bodyStrong, styles.fills]}>
              {t('winlink.send.replyingTo', { number: answered.number, sender: answered.from })}
            </Text>
            <SmallButton label={t('winlink.send.cancelReply')} onPress={() => setAnswered(null)} />
          </View>
        ) : (
          <>
            <Field
              label={t('winlink.send.to')}
              value={to}
              onChangeText={setTo}
              placeholder={t('winlink.send.toPlaceholder')}
              keyboardType="email-address"
            />
            <Field
              label={t('winlink.send.subject')}
              value={subject}
              onChangeText={setSubject}
              placeholder={t('winlink.send.subjectPlaceholder')}
              autoCapitalize="sentences"
            />
          </>
        )}
        <Field ref={field} multiline label={t('winlink.send.message')} value={body} onChangeText={setBody} />
        {body.trim() !== '' && (
          <Text style={type.caption}>
            {needsSubject
              ? t('winlink.send.needsSubject')
              : isShort
                ? t('winlink.send.remaining', { count: line.remaining })
                : t('winlink.send.parts', { count: lines + 2 })}
          </Text>
        )}
        <CommandButton
          tone="main"
          label={t('winlink.send.button')}
          disabled={desk.isClosed || !canSend}
          onPress={() => detached('winlink.sendMail', onSendMessage())}
        />
        {isShort && <CommandPreview addressee={address} text={line.text} />}
        <SendStatus message={desk.sent('SMS')} label="SMS" isClosed={desk.isClosed} />
      </View>
    </>
  );
}

/**
 * Two known codes get a translated text. Any other problem is taken to be readable and shown as it
 * came.
 */
function problemText(problem: string, t: Translate): string {
  if (problem === 'busy') return t('winlink.problem.busy');
  return problem === 'unavailable' ? t('winlink.problem.commandFailed') : problem;
}

const useStyles = makeStyles(() => ({
  reply: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  fills: { flex: 1, minWidth: 0 },
}));
