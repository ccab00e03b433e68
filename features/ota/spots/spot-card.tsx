/*
 * Draws the card of one sent spot from the spot, `now` and a clock formatter, and keeps no state
 * of its own. SpotCard asks unsentLabel first: while the message hasn't gone out, its delivery
 * state takes the place of the title and spotDetail isn't asked. Otherwise the outcome picks the
 * title, the edge colour and the detail. siteOf and sparesPota serve both the card and
 * refusalReason, so that title, note and refusal agree on which site counts.
 */
import { Text, View } from 'react-native';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { t as translate } from '../../../foundation/locale/language';
import { look } from '../../../native/look';
import { fonts, makeStyles, useShared, useTheme } from '../../../ui';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import { SendStatus } from '../../delivery/send-status';
import { BotLines } from '../../services/bots/request-result';
import { POTA_SPOT_LIFE_MS, type SpotEntry, type SpotProblem } from './spots';

const POTA_SITE = 'POTA';
const PNP_SITE = 'ParksNPeaks';
/**
 * Used by siteOf when the spot names no site itself. It is indexed by programme, so a new
 * SpotProgramId needs an entry here too.
 */
const DEFAULT_SITES = { POTA: POTA_SITE, SOTA: 'SOTAwatch', WWFF: PNP_SITE, SIOTA: PNP_SITE } as const;

/** How gateways name the sites that refuse a spot. */
const SITE_CODES = new Map([
  ['POTA', POTA_SITE],
  ['PNP', PNP_SITE],
]);

/** Before the site drops the spot. */
const RENEW_BEFORE_MS = 300_000;

interface SpotCardProps {
  readonly spot: SpotEntry;
  readonly now: number;
  readonly clock: (time: number) => string;
}

/** What has become of a spot, and what to do next. */
export function SpotCard({ spot, now, clock }: SpotCardProps) {
  const shared = useShared();
  const styles = useStyles();
  const { colors, stateColors, type } = useTheme();
  const t = useT();
  const { reference, frequency, mode, outcome, qrt, test, replies, problems } = spot;
  // Green light for a test as for a real spot; `duplicate` and `unanswered` share a colour because
  // neither is a plain success or failure. Each outcome needs a key, or the lookup no longer
  // type-checks.
  const edge = {
    posted: stateColors.delivered,
    tested: stateColors.delivered,
    duplicate: colors.brand500,
    refused: stateColors.failed,
    waiting: colors.neutral400,
    unanswered: colors.brand500,
  }[outcome];
  // Only a posted QRT has a title of its own. One that is refused, waiting or unanswered is titled
  // by its outcome like any other spot.
  const title = outcome === 'posted' && qrt ? 'qrtPosted' : outcome;
  const unsent = unsentLabel(spot, t);
  // A detail speaks of what came back, which can't be said of a message that is still here.
  const detail = unsent === null ? spotDetail(spot, now, clock) : null;
  return (
    <View style={[shared.block, look.bar(edge, 4)]}>
      <Text role="status" style={type.bodyStrong}>
        {unsent ?? t(`spots.status.${title}`, { site: siteOf(spot) })}
      </Text>
      <View style={styles.cells}>
        <Cell label={t('spots.cell.reference')} value={reference} />
        <Cell label={t('spots.cell.frequency')} value={frequency} />
        <Cell label={t('spots.cell.mode')} value={mode} />
      </View>
      {detail !== null && <Text style={type.secondary}>{detail}</Text>}
      {problems.some((problem) => sparesPota(spot, problem)) && (
        <Text style={type.caption}>{t('spots.status.pnpNote')}</Text>
      )}
      <BotLines label={t('spots.gatewaySaid')} lines={replies} />
      <SendStatus
        message={spot.message}
        label={t(test ? 'spots.label.test' : qrt ? 'spots.label.qrt' : 'spots.label.spot')}
        keepMs={Number.POSITIVE_INFINITY}
      />
    </View>
  );
}

function Cell({ label, value }: { readonly label: string; readonly value: string }) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.cell}>
      <Text style={type.dataStrong}>{label}</Text>
      <Text selectable style={styles.value}>
        {value}
      </Text>
    </View>
  );
}

/** What holds up a spot that hasn't left yet; null for any other. */
function unsentLabel({ outcome, message }: SpotEntry, t: Translate): string | null {
  // Once a reply has settled the outcome, the delivery state no longer matters, even if
  // `transmittedAt` is null.
  const isOpen = outcome === 'waiting' || outcome === 'unanswered';
  return isOpen && message.transmittedAt === null ? deliveryStateLabel(message.state, t) : null;
}

function siteOf({ sites, program }: SpotEntry): string {
  // Only the first site is named. An SIOTA spot with an empty `sites` gives "ParksNPeaks".
  return sites[0] ?? DEFAULT_SITES[program];
}

/** APSPOT hands POTA spots to ParksNPeaks too, where few hunters of parks have an account. */
function sparesPota({ program }: SpotEntry, { site }: SpotProblem): boolean {
  // Such a problem brings up the note on the card and is passed over as a reason for refusal. For
  // a WWFF spot the same code counts as a real refusal.
  return program === 'POTA' && site === 'PNP';
}

/**
 * There is no default on purpose of the type: an outcome added to SpotEntry without a case here
 * would let the function end without a value, which the compiler reports.
 */
function spotDetail(spot: SpotEntry, now: number, clock: (time: number) => string): string | null {
  switch (spot.outcome) {
    case 'tested':
      return translate('spots.status.testedDetail');
    case 'duplicate':
      return translate('spots.status.duplicateDetail');
    case 'unanswered':
      return translate('spots.status.unansweredDetail');
    case 'refused':
      return refusalReason(spot);
    case 'posted': {
      // The life of a spot is known here for POTA alone, and a QRT needs no renewal.
      if (spot.program !== 'POTA' || spot.qrt) return null;
      // A spot of 12:00 drops at 12:30. Until then the text names 12:25, five minutes earlier, as
      // its time; from 12:30 on, that minute included, the spot counts as expired.
      const dropsAt = spot.at + POTA_SPOT_LIFE_MS;
      if (now >= dropsAt) return translate('spots.status.potaExpired');
      return translate('spots.status.potaLife', { time: clock(dropsAt - RENEW_BEFORE_MS) });
    }
    case 'waiting':
      return null;
  }
}

function refusalReason(spot: SpotEntry): string {
  // The first problem that counts gives the reason. It is undefined when there are no problems or
  // all of them are spared; siteOf then names the site and the switch ends in its default.
  const problem = spot.problems.find((one) => !sparesPota(spot, one));
  const code = problem?.site ?? null;
  // "PNP" reads "ParksNPeaks"; a code that isn't in the map is shown as the gateway wrote it.
  const site = code === null ? siteOf(spot) : (SITE_CODES.get(code) ?? code);
  switch (problem?.kind) {
    case 'gateway':
      return translate('spots.status.reason.gateway');
    case 'unknown-reference':
      return translate('spots.status.reason.unknownReference', { site, reference: spot.reference });
    case 'not-registered':
      return translate('spots.status.reason.notRegistered', { site });
    // Takes `rejected` as well as a refusal without any problem to name.
    default:
      return translate('spots.status.reason.rejected');
  }
}

const useStyles = makeStyles(({ colors }) => ({
  cells: { flexDirection: 'row', flexWrap: 'wrap', gap: 20 },
  cell: { gap: 2 },
  value: { fontFamily: fonts.monoSemi, fontSize: 18, color: colors.text },
}));
