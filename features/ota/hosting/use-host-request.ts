import { useState } from 'react';
import { useEngineValue, useLinkStatusValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useOneAction } from '../../../ui';
import { findCommand, renderCommand } from '../../services/command-text';
import type { OtaBot } from '../bot/use-ota-bot';
import { fillIn } from '../texts/fill-ins';
import { OTA_MESSAGE_LIMIT } from '../texts/saved-messages';
import { useOtaFillValues } from '../texts/use-fill-values';

/** The form for going on the air. It keeps what was typed while the user looks at something else. */
export interface HostRequest {
  readonly comment: string;
  setComment(comment: string): void;
  /** The comment as it goes out. */
  readonly location: string;
  /** By how many characters that is too long: its fill-ins may take more room than their names. */
  readonly over: number;
  readonly isSending: boolean;
  /** Whether this station's radio, or that of another of the user's devices, can carry it. */
  readonly canHost: boolean;
  /** That other device, where this one has no radio. */
  readonly radioHolder: string | null;
  onHost(): void;
}

export function useHostRequest({ manifest, commands }: OtaBot): HostRequest {
  const usual = useEngineValue(({ config }) => config.otaHostComment);
  const holder = useEngineValue((engine) => engine.leaseHolder);
  const hasRfPath = useLinkStatusValue((view) => view.hasRfPath);
  const [typed, setComment] = useState<string | null>(null);
  const comment = typed ?? usual;
  const { busy, run } = useOneAction<'host'>();
  const location = fillIn(comment, useOtaFillValues(null));
  const command = findCommand(manifest, 'host');
  const rendered = command && renderCommand(command, { location });
  const radioHolder = hasRfPath ? null : holder;

  async function host() {
    if (!rendered?.ok) return;
    await run('host', async () => void (await commands.send('host', { location })));
  }

  return {
    comment,
    setComment,
    location,
    over: Math.max(0, location.length - OTA_MESSAGE_LIMIT.host, -(rendered?.remaining ?? 0)),
    isSending: busy !== null,
    canHost: hasRfPath || radioHolder !== null,
    radioHolder,
    onHost: () => detached('ota.host', host()),
  };
}
