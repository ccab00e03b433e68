import { useEngineValue, useLinkStatusValue } from '../../../engine/use-engine';

/** The device that will send a message, where this one has no link that could carry it. Null for no message. */
export function useRelayHolder(message: { readonly to: string; readonly text: string } | null): string | null {
  const station = useEngineValue(({ leaseHolder, canCarry, config }) =>
    // The configuration decides over which links a message may go.
    message && leaseHolder !== null ? { leaseHolder, canCarry, config } : null,
  );
  const isCarried = useLinkStatusValue(() => !message || !station || station.canCarry(message.to, message.text));
  return isCarried ? null : (station?.leaseHolder ?? null);
}
