import type { Holdings } from '../../engine/holdings';
import { trackRadioSettings } from '../../foundation/reports/analytics';
import { channelById, channelChange, patchChannel } from '../../links/channels/channel';
import { type BenshiLink, benshiLinkFor, subscribeBenshiLinks } from '../../links/radios/benshi-link';
import {
  type BenshiMemory,
  BenshiNotTakenError,
  type BenshiRadioReading,
  noteBenshiChange,
  noteBenshiFailure,
  noteBenshiRead,
  readBenshiMemories,
  readBenshiRadio,
  setBenshiAprsChannel,
} from '../../links/radios/benshi-radio';
import { radioIdentity } from '../../links/radios/radio-identity';
import { Published, type Snapshot } from '../../seam/service';

/** By the id of its channel, which opening of its link a radio can be controlled over at the moment. */
type ControlledRadios = Readonly<Record<string, number>>;

export type AprsChange =
  { readonly kind: 'taken'; readonly reading: BenshiRadioReading } | { readonly kind: 'not-taken' | 'no-answer' };

/** The radios that tell and change their own settings over the link that carries their packets. */
export interface RadioControl {
  readonly radios: Snapshot<ControlledRadios>;
  /** Null when the radio doesn't answer, as for the memories. */
  read(channelId: string): Promise<BenshiRadioReading | null>;
  memories(channelId: string, count: number): Promise<readonly BenshiMemory[] | null>;
  /** Moves APRS to a memory, or with null to the channel that the radio is on. */
  moveAprs(channelId: string, memory: BenshiMemory | null): Promise<AprsChange>;
  /** Has the station put APRS back there when the radio has forgotten it. */
  remember(channelId: string, memory: BenshiMemory | null): Promise<void>;
}

type Engine = Pick<Holdings, 'config' | 'modules' | 'detach' | 'whileRunning'>;

export function radioControl(engine: Engine): RadioControl {
  const openings = new WeakMap<BenshiLink, number>();
  let lastOpening = 0;

  function openingOf(link: BenshiLink): number {
    const opening = openings.get(link) ?? ++lastOpening;
    openings.set(link, opening);
    return opening;
  }

  function controlled(): ControlledRadios {
    const linked = engine.config.channels.flatMap(({ id }) => {
      const link = benshiLinkFor(id);
      return link ? [[id, openingOf(link)] as const] : [];
    });
    return Object.fromEntries(linked);
  }

  const radios = new Published(controlled());
  engine.whileRunning(subscribeBenshiLinks(() => radios.set(controlled())));

  function radioOf(channelId: string) {
    const channel = channelById(engine.config.channels, channelId);
    const link = benshiLinkFor(channelId);
    if (!channel || !link) return null;
    const { type, model } = radioIdentity(channel);
    return {
      link,
      name: channel.name,
      count: (event: string) => trackRadioSettings(type, model ?? '', event),
      noteFailure: (action: string, error: unknown) => noteBenshiFailure(link.model, channel.name, action, error),
    };
  }

  const remember: RadioControl['remember'] = async (channelId, memory) => {
    const benshiAprsMemory = memory?.number ?? 0;
    if (channelById(engine.config.channels, channelId)?.benshiAprsMemory === benshiAprsMemory) return;
    const change = channelChange(channelId, (channels) => patchChannel(channels, channelId, { benshiAprsMemory }));
    await engine.modules.configuration.updateConfig(change);
  };

  return {
    radios,
    remember,

    async read(channelId) {
      const radio = radioOf(channelId);
      if (!radio) return null;
      try {
        const reading = await readBenshiRadio(radio.link);
        noteBenshiRead(radio.link.model, radio.name, reading);
        radio.count('settings_read');
        return reading;
      } catch (error) {
        radio.noteFailure('reading its settings', error);
        radio.count('settings_read_failed');
        return null;
      }
    },

    async memories(channelId, count) {
      const radio = radioOf(channelId);
      if (!radio) return null;
      try {
        return await readBenshiMemories(radio.link, count);
      } catch (error) {
        radio.noteFailure('reading its memories', error);
        return null;
      }
    },

    async moveAprs(channelId, memory) {
      const radio = radioOf(channelId);
      if (!radio) return { kind: 'no-answer' };
      try {
        await setBenshiAprsChannel(radio.link, memory?.number ?? null);
        noteBenshiChange(radio.link.model, radio.name, memory);
        radio.count('settings_changed');
        // The radio has it from now on, whether or not it can be read again.
        engine.detach('channel.benshiRemember', () => remember(channelId, memory));
        return { kind: 'taken', reading: await readBenshiRadio(radio.link) };
      } catch (error) {
        radio.noteFailure('changing the APRS channel', error);
        radio.count('settings_change_failed');
        return { kind: error instanceof BenshiNotTakenError ? 'not-taken' : 'no-answer' };
      }
    },
  };
}
