import { fnv1a32 } from '../fnv-hash';
import { isRecord } from '../json';
import { isAnonymousId } from './anonymous-id';

/** How many installs out of each hundred take which arm follows from the weights. The first arm is the control. */
export interface ExperimentDefinition {
  readonly key: string;
  /** What it is to find out. */
  readonly hypothesis: string;
  readonly arms: readonly { readonly name: string; readonly weight: number }[];
  readonly targetInstalls: number;
}

export type ExperimentStatus =
  { readonly status: 'enrolling' | 'stopped' } | { readonly status: 'concluded'; readonly arm: string };

/** By the experiment's key. */
export type ExperimentStates = Readonly<Record<string, ExperimentStatus>>;

export const CONTROL = 'control';

/** What the back-end says of its experiments. Entries that make no sense are left out; null when none is left. */
export function parseExperimentStates(value: unknown): ExperimentStates | null {
  if (!isRecord(value)) return null;
  const states = Object.entries(value).flatMap(([key, entry]) => {
    const status = parseStatus(entry);
    return status ? [[key, status] as const] : [];
  });
  return states.length === 0 ? null : Object.fromEntries(states);
}

function parseStatus(value: unknown): ExperimentStatus | null {
  if (!isRecord(value)) return null;
  const { status, arm } = value;
  if (status === 'enrolling' || status === 'stopped') return { status };
  return status === 'concluded' && typeof arm === 'string' && arm !== '' ? { status, arm } : null;
}

export function controlArm({ arms }: ExperimentDefinition): string {
  return arms[0]?.name ?? CONTROL;
}

/** The arm of an install in an experiment: always the same one, and different ones in different experiments. */
export function assignArm(experimentId: string, definition: ExperimentDefinition): string {
  const total = definition.arms.reduce((sum, { weight }) => sum + weight, 0);
  if (total <= 0) return controlArm(definition);
  const bucket = bucketOf(`${experimentId}:${definition.key}`, total);
  let end = 0;
  for (const { name, weight } of definition.arms) {
    end += weight;
    if (bucket < end) return name;
  }
  return controlArm(definition);
}

export function resolveArm(
  definition: ExperimentDefinition,
  status: ExperimentStatus,
  experimentId: string | null,
  stored: string | undefined,
): string {
  // The winner may be an arm that only newer versions know.
  if (status.status === 'concluded') return status.arm;
  if (stored !== undefined && definition.arms.some(({ name }) => name === stored)) return stored;
  const isAssigned = status.status !== 'stopped' && isAnonymousId(experimentId);
  return isAssigned ? assignArm(experimentId, definition) : controlArm(definition);
}

export function shouldEnrol({ status }: ExperimentStatus, consentAllows: boolean): boolean {
  return consentAllows && status === 'enrolling';
}

export function bucketOf(text: string, total: number): number {
  return mix32(fnv1a32(text)) % total;
}

/** The last step of MurmurHash3. Without it, similar texts would fall into neighbouring buckets. */
export function mix32(hash: number): number {
  let mixed = hash;
  mixed = Math.imul(mixed ^ (mixed >>> 16), 0x85ebca6b);
  mixed = Math.imul(mixed ^ (mixed >>> 13), 0xc2b2ae35);
  return (mixed ^ (mixed >>> 16)) >>> 0;
}
