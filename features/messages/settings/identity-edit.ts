import { useRef, useState } from 'react';
import {
  checkExtraIdentity,
  type ExtraIdentity,
  type ExtraIdentityProblem,
  formatIdentityPattern,
  parseIdentityPattern,
} from '../../../config/identities';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { goBack, usePendingEdit } from '../../../ui';

type Identities = readonly ExtraIdentity[];

/** What the switches say. */
interface IdentityChoices {
  readonly ack: boolean;
  readonly merge: boolean;
}

/** Edits one of the station's other callsigns, or a new one. The callsign is saved when its field is left. */
export function useIdentityEdit(opened: string | null) {
  const config = useEngineValue((engine) => engine.config);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const [text, setText] = useState(opened ?? '');
  const [problem, setProblem] = useState<ExtraIdentityProblem | null>(null);
  /** What was chosen before the identity is stored. */
  const [chosen, setChosen] = useState<IdentityChoices>({ ack: false, merge: false });
  // A press on a switch or a button takes the focus from the field first, which saves the callsign. The press then has
  // to find that callsign, though nothing has been drawn again.
  const edited = useRef(opened);
  const edit = usePendingEdit(commitCallsign);

  const stored = config.extraIdentities.find(({ callsign }) => callsign === edited.current);
  const choices = stored ? choicesOf(stored) : chosen;

  function save(change: (identities: Identities) => Identities): Promise<void> {
    return updateConfig(({ extraIdentities }) => ({ extraIdentities: change(extraIdentities) }));
  }

  function commitCallsign() {
    const before = edited.current;
    const typed = text.trim().toUpperCase();
    const found = typed === (before ?? '') ? null : checkExtraIdentity(typed, config, before ?? undefined);
    setProblem(found);
    const pattern = parseIdentityPattern(typed);
    if (found || !pattern) return;
    // "N0CALL-05" is kept as "N0CALL-5": that is the one to go on with.
    const callsign = formatIdentityPattern(pattern);
    setText(callsign);
    if (callsign === before) return;
    edited.current = callsign;
    detached(
      'identity.save',
      save((identities) => withCallsign(identities, before, callsign, chosen)),
    );
  }

  function choose(choice: Partial<IdentityChoices>) {
    setChosen({ ...choices, ...choice });
    const callsign = edited.current;
    if (callsign === null) return;
    const chosenFor = (entry: ExtraIdentity) =>
      entry.callsign === callsign ? identityOf(callsign, { ...choicesOf(entry), ...choice }) : entry;
    detached(
      'identity.save',
      save((identities) => identities.map(chosenFor)),
    );
  }

  function remove() {
    edit.drop();
    const callsign = edited.current;
    if (callsign === null) return goBack();
    const removed = save((identities) => identities.filter((entry) => entry.callsign !== callsign));
    detached('identity.remove', removed.then(goBack));
  }

  function type(typed: string) {
    edit.edited();
    setText(typed);
  }

  return { ...choices, text, problem, type, commit: edit.commit, choose, remove };
}

function choicesOf({ ack, mergeThreads }: ExtraIdentity): IdentityChoices {
  return { ack, merge: mergeThreads === true };
}

function identityOf(callsign: string, { ack, merge }: IdentityChoices): ExtraIdentity {
  return merge ? { callsign, ack, mergeThreads: true } : { callsign, ack };
}

/** Renames an identity in its place, or adds it where there is none to rename. */
function withCallsign(
  identities: Identities,
  before: string | null,
  callsign: string,
  chosen: IdentityChoices,
): Identities {
  if (!identities.some((entry) => entry.callsign === before)) return [...identities, identityOf(callsign, chosen)];
  return identities.map((entry) => (entry.callsign === before ? { ...entry, callsign } : entry));
}
