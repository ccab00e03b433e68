import type { Message } from '../../storage';

/** A name that the SMS gateway knows for a phone number. */
export interface SmsAlias {
  /** In small letters. */
  readonly name: string;
  readonly number: string;
  readonly at: number;
}

const ALIAS_COMMAND = /^#alias\s+#(add|remove)\s+(\S+)\s+(\+?\d{7,15})$/i;

/** The names that the operator has saved, oldest first. The gateway can't be asked, but its thread has the commands. */
export function deriveSmsAliases(
  messages: readonly Pick<Message, 'direction' | 'text' | 'createdAt'>[],
): readonly SmsAlias[] {
  const aliases = new Map<string, SmsAlias>();
  for (const { direction, text, createdAt } of messages.toSorted((a, b) => a.createdAt - b.createdAt)) {
    const [, verb, typed, number] = (direction === 'out' && ALIAS_COMMAND.exec(text.trim())) || [];
    if (!verb || !typed || !number) continue;
    const name = typed.toLowerCase();
    if (verb.toLowerCase() === 'add') aliases.set(name, { name, number, at: createdAt });
    else aliases.delete(name);
  }
  return [...aliases.values()].sort((a, b) => a.at - b.at);
}

/** The newest name of a number. */
export function aliasForNumber(aliases: readonly SmsAlias[], number: string): SmsAlias | null {
  const digits = number.replace(/[^0-9+]/g, '');
  return aliases.findLast((alias) => alias.number === digits) ?? null;
}

export function numberForAlias(aliases: readonly SmsAlias[], name: string): string | null {
  const wanted = name.trim().toLowerCase();
  return aliases.find((alias) => alias.name === wanted)?.number ?? null;
}
