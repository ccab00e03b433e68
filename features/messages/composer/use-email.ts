/*
 * Works out from the mail job, the password state and the thread's messages whether an answer can
 * leave now, and sends it. A refusal becomes `problem`, which stays until the next attempt has its
 * result.
 */
import { useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useSnapshot } from '../../../seam/use-snapshot';
import { WINLINK_SERVICE } from '../../services/winlink-address';
import { replySubject, threadSubject } from '../../threads/email-text';
import { isRunning } from '../../winlink/winlink-job';
import type { ConversationState } from '../conversation/use-conversation';

/** How an answer to an e-mail leaves from its conversation. */
export interface EmailSending {
  /**
   * Empty when the messages yield no subject, also while they are still null.
   */
  readonly subject: string;
  /** What keeps it from leaving now. */
  readonly obstacle: 'login' | 'busy' | null;
  /**
   * Wider than `obstacle`: a running job to this same peer blocks too, though it doesn't count as
   * 'busy' there.
   */
  readonly blocked: boolean;
  readonly problem: string | null;
  /** False when the words have to stay in the box. */
  send(body: string): Promise<boolean>;
}

export function useEmail({ conversation: { peer }, messages }: ConversationState): EmailSending {
  const t = useT();
  const { winlink } = useStation();
  const { job, password } = useSnapshot(winlink.run);
  const isAvailable = useEngineValue(({ registry }) => registry.get(WINLINK_SERVICE) !== null);
  const [problem, setProblem] = useState<string | null>(null);
  const last = threadSubject(messages ?? []);
  const subject = last === null ? '' : replySubject(last);
  const isAskedToLogIn = job?.status === 'login' && password !== 'saved';
  const isOther = isRunning(job) && job.to.toLowerCase() !== peer.toLowerCase();
  return {
    subject,
    obstacle: isAskedToLogIn ? 'login' : isOther ? 'busy' : null,
    blocked: !isAvailable || isRunning(job),
    problem,
    async send(body) {
      // Null means the mail was accepted. 'busy' is put into words here, while other refusals are
      // shown as they come.
      const refusal = await winlink.sendMail({ address: peer, subject, body });
      setProblem(refusal === 'busy' ? t('thread.email.busy') : refusal);
      return refusal === null;
    },
  };
}
