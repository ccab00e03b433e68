import { useMemo, useState } from 'react';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import type { Message } from '../../../storage';
import { useNow, useOneAction } from '../../../ui';
import type { ServiceManifest } from '../../services/manifest';
import { commandText, useSendCommand } from '../../services/use-service-commands';
import { useServices } from '../../services/use-services';
import { useActiveThread } from '../../threads/active-thread';
import { NOT_LOADED, useThreadMessages } from '../../threads/thread-messages';
import { EMPTY_FORM, formOf } from './spot-form';
import {
  currentActivation,
  deriveSpotLists,
  deriveSpots,
  mergeSpots,
  type SpotActivation,
  type SpotEntry,
  type SpotList,
  spotWaitMs,
} from './spots';
import { type SpotForm, type SpotService, serviceFor, wireSpot } from './spotting';

const APSPOT_THREAD = 'service:APSPOT';
const SOTA_THREAD = 'service:SOTA';
const GATEWAY_THREADS = [APSPOT_THREAD, SOTA_THREAD];

/** What the conversations with the gateways tell. */
export interface SpotNews {
  readonly messages: Readonly<Record<SpotService, readonly Message[]>>;
  /** Both conversations have been loaded. */
  readonly isLoaded: boolean;
  /** Of both gateways, oldest first. */
  readonly spots: readonly SpotEntry[];
  readonly lists: readonly SpotList[];
  readonly activation: SpotActivation | null;
  /** Until the gateways take the next spot. */
  readonly waitMs: number;
  readonly now: number;
}

export function useSpotNews(): SpotNews {
  const apspot = useThreadMessages(APSPOT_THREAD);
  const aprs2sota = useThreadMessages(SOTA_THREAD);
  useActiveThread(GATEWAY_THREADS);
  const now = timeOfDay();
  const spots = mergeSpots(deriveSpots(apspot, 'apspot', now), deriveSpots(aprs2sota, 'aprs2sota', now));
  const lists = useMemo(
    () => [...deriveSpotLists(apspot, 'apspot'), ...deriveSpotLists(aprs2sota, 'aprs2sota')],
    [apspot, aprs2sota],
  );
  const waitMs = spotWaitMs(spots, now);
  useNow(true, waitMs > 0 ? 1000 : 15_000);
  return {
    messages: { apspot, aprs2sota },
    isLoaded: apspot !== NOT_LOADED && aprs2sota !== NOT_LOADED,
    spots,
    lists,
    activation: currentActivation(spots, now),
    waitMs,
    now,
  };
}

/** The form begins as the last spot, unless the operator has been faster. */
export function useSpotForm({ isLoaded, spots }: SpotNews): readonly [SpotForm, (form: SpotForm) => void] {
  const [form, setForm] = useState<SpotForm | null>(null);
  const last = form === null && isLoaded ? spots.findLast(({ test }) => !test) : undefined;
  if (last) setForm(formOf(last));
  return [form ?? EMPTY_FORM, setForm];
}

/** The mode is empty for all of them. */
export interface AirQuestion {
  readonly mode: string;
  readonly count: string;
}

type SpotAction = 'spot' | 'test' | 'qrt' | 'list';

export interface SpotSending {
  readonly busy: SpotAction | null;
  readonly spotProblem: string | null;
  readonly listProblem: string | null;
  setSpotProblem(text: string | null): void;
  transmit(spot: SpotForm, action: Exclude<SpotAction, 'list'>): void;
  onList(manifest: ServiceManifest, values: Readonly<Record<string, string>>): void;
}

/** One message to a gateway at a time. */
export function useSpotSending(): SpotSending {
  const t = useT();
  const services = useServices();
  const send = useSendCommand();
  const { busy, run } = useOneAction<SpotAction>();
  const [spotProblem, setSpotProblem] = useState<string | null>(null);
  const [listProblem, setListProblem] = useState<string | null>(null);

  async function transmit(spot: SpotForm): Promise<void> {
    const { service, command, values } = wireSpot(spot);
    const manifest = services.get(service);
    const failed = t('spots.problem.send');
    setSpotProblem(null);
    if (manifest) setSpotProblem(await send(manifest, { id: command, values }, { refused: failed, notSent: failed }));
  }

  async function onList(manifest: ServiceManifest, values: Readonly<Record<string, string>>): Promise<void> {
    const failed = t('spots.problem.list');
    setListProblem(null);
    setListProblem(await send(manifest, { id: 'spots', values }, { refused: failed, notSent: failed }));
  }

  return {
    busy,
    spotProblem,
    listProblem,
    setSpotProblem,
    transmit: (spot, action) =>
      detached(
        'spots.send',
        run(action, () => transmit(spot)),
      ),
    onList: (manifest, values) =>
      detached(
        'spots.ask',
        run('list', () => onList(manifest, values)),
      ),
  };
}

/** The message that a spot becomes, and where it goes. */
export function useSpotText(): (spot: SpotForm) => { readonly addressee: string; readonly text: string } {
  const services = useServices();
  return (spot) => {
    const manifest = services.get(serviceFor(spot.program));
    const { command, values } = wireSpot(spot);
    return { addressee: manifest?.callsign ?? '', text: manifest ? commandText(manifest, command, values) : '' };
  };
}
