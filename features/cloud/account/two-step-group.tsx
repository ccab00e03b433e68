/*
 * Turns two-step verification on and off, renews the recovery codes and shows them. TwoStepGroup
 * looks at `page.recoveryCodes` first and at `account.twoFactor` second, so new codes stay up
 * until the user says they are saved. Each request runs through the desk; an answer that isn't
 * 'ok' goes to `desk.refused`, which writes a note or sets `reauthFor`, and that brings Reauth
 * into the group. After turning it on or off, `page.load` fetches the account anew, and this swaps
 * WhileOn and WhileOff.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackAccountTwoStep } from '../../../foundation/reports/analytics';
import { linkOpener } from '../../../native/link-opener';
import { CopyButton, fonts, makeStyles, radius, useTheme } from '../../../ui';
import type { TwoFactorSetup } from './account-answers';
import { errorNote, okNote } from './account-note';
import { AccountButton, actionState, CodeField } from './account-pieces';
import { DeskGroup, type DeskProps } from './desk-group';
import { QrCode } from './qr-code';
import { Reauth } from './reauth';

/**
 * Just the good answer, so TwoStepSetup can take the key, the link and the QR code without looking
 * at a status.
 */
type Setup = Extract<TwoFactorSetup, { status: 'ok' }>;

/** What takes a code while two-step verification is on: making new recovery codes, and turning it off. */
type CodedAction = 'codes' | 'off';

/** Nothing of the key and the recovery codes is kept, here or anywhere on this device. */
export function TwoStepGroup({ desk }: DeskProps) {
  const t = useT();
  const { page, account } = desk;
  return (
    <DeskGroup
      desk={desk}
      title={t('account.section.twoStep')}
      detail={t(account.twoFactor ? 'account.twoStep.on.detail' : 'account.twoStep.off.detail')}
      notes={['twoStepOn', 'twoStepOff']}
    >
      {page.recoveryCodes ? (
        <RecoveryCodes codes={page.recoveryCodes} onSaved={() => page.setRecoveryCodes(null)} />
      ) : account.twoFactor ? (
        <WhileOn desk={desk} />
      ) : (
        <WhileOff desk={desk} />
      )}
    </DeskGroup>
  );
}

interface RecoveryCodesProps {
  readonly codes: readonly string[];
  /**
   * Empties the codes held by the page, after which the group goes back to choosing by
   * `account.twoFactor`.
   */
  readonly onSaved: () => void;
}

function RecoveryCodes({ codes, onSaved }: RecoveryCodesProps) {
  const { type } = useTheme();
  const t = useT();
  return (
    <>
      <Text style={type.bodyStrong}>{t('account.twoStep.recovery.title')}</Text>
      <Text style={type.caption}>{t('account.twoStep.recovery.detail')}</Text>
      <CopyBox text={codes.join('\n')} />
      <AccountButton tone="primary" label={t('account.twoStep.recovery.saved')} onPress={onSaved} />
    </>
  );
}

function WhileOn({ desk }: DeskProps) {
  const { type } = useTheme();
  const t = useT();
  const { busy, run, page, note, reauthFor, askWho } = desk;
  // While null, the two buttons are on show; otherwise one code form serves either action.
  const [action, setAction] = useState<CodedAction | null>(null);
  const [code, setCode] = useState('');
  // Renewing the codes is refused under 'twoStepOff' too, so this covers both actions. Confirming
  // here doesn't repeat the request: the form stays and the user presses its button again.
  const asksWho = reauthFor === 'twoStepOff';

  // Opens the form for an action, or closes it with null. The code is emptied so that one typed
  // for the first action isn't sent for the other.
  function choose(chosen: CodedAction | null) {
    setAction(chosen);
    setCode('');
    note('twoStepOff', null);
  }

  async function submit() {
    // Trimming serves this check alone; the client gets the code as typed.
    if (code.trim() === '') return note('twoStepOff', errorNote(t('account.problem.codeEmpty')));
    if (action === 'off') await turnOff();
    else await renewCodes();
  }

  async function turnOff() {
    const answer = await run('twoStepOff', () => page.client.disableTwoFactor(code));
    // Also taken when there is no answer, which `refused` passes over in silence. The form and its
    // code stay, so the user can correct or confirm and try again.
    if (answer?.status !== 'ok') return desk.refused('twoStepOff', answer);
    // Has to come before the note below: `choose` clears 'twoStepOff', and would wipe the success
    // message if it ran last.
    choose(null);
    trackAccountTwoStep(false);
    note('twoStepOff', okNote(t('account.twoStep.turnedOff')));
    // The desk keeps the note, so it is still shown once the load has put WhileOff in place of
    // this form.
    await page.load();
  }

  async function renewCodes() {
    const answer = await run('twoStepOff', () => page.client.newRecoveryCodes(code));
    if (answer?.status !== 'ok') return desk.refused('twoStepOff', answer);
    choose(null);
    // Puts the recovery codes in place of this form. No load is needed, as two-step verification
    // is still on.
    page.setRecoveryCodes(answer.recoveryCodes);
  }

  if (action === null) {
    return (
      <>
        <AccountButton label={t('account.twoStep.newCodes')} disabled={busy !== null} onPress={() => choose('codes')} />
        <AccountButton label={t('account.twoStep.turnOff')} disabled={busy !== null} onPress={() => choose('off')} />
      </>
    );
  }
  return (
    <>
      <Text style={type.caption}>{t('account.twoStep.codeFor.detail')}</Text>
      <CodeField
        label={t('account.totp.code')}
        value={code}
        onChangeText={setCode}
        onSubmitEditing={() => void submit()}
      />
      {asksWho && <Reauth desk={desk} onConfirmed={() => desk.confirmed()} />}
      <AccountButton
        tone={action === 'off' ? 'danger' : 'primary'}
        label={t(action === 'off' ? 'account.twoStep.turnOff' : 'account.twoStep.newCodes')}
        busy={busy === 'twoStepOff'}
        disabled={busy !== null || asksWho}
        onPress={() => void submit()}
      />
      <AccountButton
        label={t('common.cancel')}
        disabled={busy !== null}
        onPress={() => {
          // Both are needed: `reauthFor` lives in the desk, so closing the form alone would leave
          // the question waiting and show it when the form is next opened.
          choose(null);
          askWho(null);
        }}
      />
    </>
  );
}

function WhileOff({ desk }: DeskProps) {
  const t = useT();
  const { busy, run, page, note, reauthFor } = desk;
  const [setup, setSetup] = useState<Setup | null>(null);

  async function start() {
    const answer = await run('twoStepOn', () => page.client.setupTwoFactor());
    if (answer?.status !== 'ok') return desk.refused('twoStepOn', answer);
    setSetup(answer);
    // It may still say there that two-step verification was turned off.
    for (const place of ['twoStepOn', 'twoStepOff'] as const) note(place, null);
  }

  // Comes before the check of `reauthFor`, because TwoStepSetup asks that question within itself.
  // The other way round, Reauth would replace the QR code and unmount the code field.
  if (setup) return <TwoStepSetup desk={desk} setup={setup} onEnd={() => setSetup(null)} />;
  // Here the change does go on by itself: `start` is refused with 'reauth-required', the user
  // confirms, the page loads, and if it is still signed in `start` runs a second time.
  if (reauthFor === 'twoStepOn') return <Reauth desk={desk} onConfirmed={() => desk.confirmed(start)} />;
  return (
    <AccountButton
      label={t('account.twoStep.turnOn')}
      {...actionState(busy, 'twoStepOn')}
      onPress={() => void start()}
    />
  );
}

interface TwoStepSetupProps extends DeskProps {
  readonly setup: Setup;
  readonly onEnd: () => void;
}

function TwoStepSetup({ desk, setup: { secret, otpauthUri, qrSvg }, onEnd }: TwoStepSetupProps) {
  const { type } = useTheme();
  const t = useT();
  const { busy, run, page, note, reauthFor, askWho } = desk;
  const [code, setCode] = useState('');
  const asksWho = reauthFor === 'twoStepOn';

  async function openApp() {
    try {
      // Runs outside `run`, so it doesn't make the desk busy. Any failure to launch is told as
      // having no app for the link.
      await linkOpener.launch(otpauthUri);
    } catch {
      note('twoStepOn', errorNote(t('account.twoStep.noApp')));
    }
  }

  async function confirm() {
    if (code.trim() === '') return note('twoStepOn', errorNote(t('account.problem.codeEmpty')));
    // The action has its own name, so its button can show busy, but its notes and refusals go
    // under 'twoStepOn', the place and change the desk knows.
    const answer = await run('twoStepConfirm', () => page.client.enableTwoFactor(code));
    if (answer?.status !== 'ok') return desk.refused('twoStepOn', answer);
    trackAccountTwoStep(true);
    // Handed to the page before the load, so that a load that fails can't cost the user codes that
    // are shown once.
    page.setRecoveryCodes(answer.recoveryCodes);
    onEnd();
    note('twoStepOn', null);
    await page.load();
  }

  return (
    <>
      <Text style={type.caption}>{t('account.twoStep.setup.detail')}</Text>
      <QrCode svg={qrSvg} label={t('account.twoStep.qrLabel')} />
      <Text style={type.caption}>{t('account.twoStep.secret')}</Text>
      <CopyBox text={secret} />
      <AccountButton label={t('account.twoStep.openApp')} onPress={() => void openApp()} />
      <CodeField
        label={t('account.totp.code')}
        inputMode="numeric"
        value={code}
        onChangeText={setCode}
        onSubmitEditing={() => void confirm()}
      />
      {asksWho && <Reauth desk={desk} onConfirmed={() => desk.confirmed()} />}
      <AccountButton
        tone="primary"
        label={t('account.twoStep.enable')}
        busy={busy === 'twoStepConfirm'}
        disabled={busy !== null || asksWho}
        onPress={() => void confirm()}
      />
      <AccountButton
        label={t('common.cancel')}
        disabled={busy !== null}
        onPress={() => {
          // Drops the key with the setup. Without the `askWho(null)` after it, a waiting
          // 'twoStepOn' would make WhileOff show Reauth right away instead of its button.
          onEnd();
          askWho(null);
        }}
      />
    </>
  );
}

/** A text to be kept elsewhere. */
function CopyBox({ text }: { readonly text: string }) {
  const styles = useStyles();
  return (
    <View style={styles.box}>
      <Text selectable style={styles.boxText}>
        {text}
      </Text>
      <CopyButton text={text} />
    </View>
  );
}

/**
 * `flex: 1` gives the text the width the copy button leaves, and `minWidth: 0` lets a long
 * unbroken key shrink to it instead of pushing the button out.
 */
const useStyles = makeStyles(({ colors }) => ({
  box: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: 10,
    padding: 12,
    borderRadius: radius.control,
    backgroundColor: colors.surface,
  },
  boxText: {
    flex: 1,
    minWidth: 0,
    fontFamily: fonts.mono,
    fontSize: 14,
    lineHeight: 21,
    paddingTop: 3,
    color: colors.text,
  },
}));
