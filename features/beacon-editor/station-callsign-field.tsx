/*
 * Keeps a typed callsign as a draft beside the stored one and moves it into the engine's
 * configuration when editing ends. The core judges the draft twice: while it is being typed, to
 * show what is wrong under the box, and in commit, to choose between saving it, restoring the
 * stored one and doing nothing. A save also waits for the user's confirmation.
 */
import { Text, TextInput, View } from 'react-native';
import {
  looksLikeCallsign,
  stationCallsignCommit,
  stationCallsignProblem,
  stationCallsignProblemKey,
} from '../../core';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  capitals,
  endEditing,
  FieldHeading,
  makeStyles,
  useDraft,
  usePendingEdit,
  useShared,
  useTheme,
} from '../../ui';
import { confirmCallsignUse } from '../onboarding/confirm-callsign-use';

/** The callsign that everything is signed with. */
export function StationCallsignField() {
  const shared = useShared();
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  const stored = useEngineValue(({ config }) => config.callsign);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const [entry, setEntry] = useDraft(stored);
  const edit = usePendingEdit(() => detached('beacon.callsign', commit()));
  const problem = stationCallsignProblemKey(stationCallsignProblem(entry));
  // A callsign with a problem, or a blank one, is not called strange as well, so the two messages
  // below the box exclude each other. Strangeness is a hint: it neither marks the box nor stops a
  // save here.
  const isStrange = problem === null && entry.trim() !== '' && !looksLikeCallsign(entry);

  async function commit() {
    const outcome = stationCallsignCommit(entry, stored);
    if (outcome.action === 'revert') setEntry(stored);
    if (outcome.action !== 'save') return;
    const { callsign } = outcome;
    // A refusal leaves the configuration as it was and the draft in the box, because commit puts
    // the stored callsign back for a revert alone.
    if (await confirmCallsignUse(callsign, t)) await updateConfig({ callsign });
  }

  return (
    <View>
      <FieldHeading
        label={t('beacon.callsign')}
        info={{
          placement: 'beacon.callsign.station',
          docs: 'your-first-beacon',
          text: t('beacon.callsign.station.info'),
        }}
      />
      <TextInput
        aria-label={t('beacon.callsign')}
        aria-invalid={problem !== null}
        value={entry}
        placeholder="N0CALL-13"
        placeholderTextColor={colors.neutral600}
        autoCorrect={false}
        style={[shared.input, problem !== null && styles.wrong]}
        {...capitals((typed) => {
          setEntry(typed);
          edit.edited();
        })}
        {...endEditing(edit.commit)}
      />
      <View aria-live="polite">
        {problem !== null && <Text style={[shared.errorText, styles.under]}>{t(problem)}</Text>}
        {isStrange && <Text style={[type.caption, styles.under]}>{t('onboarding.identity.notCallsign')}</Text>}
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  wrong: { borderColor: stateColors.failed },
  under: { marginTop: 6 },
}));
