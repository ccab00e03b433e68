/*
 * Shows up to three passes of the next day in a card, with a row below them that leads to the
 * five-day list. One value of now feeds both the search and the rows, so they agree on which
 * passes have begun. Without a place the card tells what is missing, and with a place but no
 * passes to be had the whole section stays away.
 */
import { router } from 'expo-router';
import { Text } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import type { LatLon } from '../../../foundation/great-circle';
import { useT } from '../../../foundation/locale/i18n-provider';
import { GroupBody, NavRow, SectionHeading, SettingsGroup, useNow, useScreenFocused, useTheme } from '../../../ui';
import { mayNotify } from '../../settings/may-notify';
import { usePassPicks } from '../use-iss-settings';
import type { IssPass } from './iss-pass';
import { IssPassRow, openIssPass } from './pass-row';
import { ISS_PASSES_DAYS, issListFloor } from './pass-search';
import { useIssPasses } from './use-iss-passes';

/**
 * Limits the rows alone: the search may find more, and those are reached through the long list.
 */
const SHOWN = 3;

/** The first passes of the next day, and the way to those of the next days. */
export function NextPasses({ here }: { readonly here: LatLon | null }) {
  const { type } = useTheme();
  const t = useT();
  const now = useNow(useScreenFocused(), 1000);
  // Made in the same way as in the long list, so both hold a pass to the same least peak.
  const floor = useEngineValue(({ config }) => issListFloor(config.issPassLineElevation));
  const { passes, missing } = useIssPasses(here, now, { days: 1, floor, renewMs: 60_000 });
  const picks = usePassPicks();

  async function togglePassPick(pass: IssPass) {
    if (await mayNotify()) await picks.toggle(pass);
  }

  // That there is no orbit yet stands at the top of the page.
  if (here && missing) return null;
  // The text that stands in for rows, or false, which renders nothing. If missing is set here,
  // there is no place, as the return above has taken the other case.
  const gap = missing ? t(missing) : passes.length === 0 && t('iss.passes.none', { degrees: floor });
  // The row to the long list depends on missing and not on the number of passes, so a day without
  // any still leads to the later ones.
  return (
    <>
      <SectionHeading label={t('iss.passes.heading')} />
      <SettingsGroup>
        {gap && (
          <GroupBody>
            <Text style={type.secondary}>{gap}</Text>
          </GroupBody>
        )}
        {passes.slice(0, SHOWN).map((pass) => (
          <IssPassRow
            key={pass.riseAt}
            pass={pass}
            now={now}
            picked={picks.isPicked(pass)}
            onTogglePick={() => detached('iss.pick', togglePassPick(pass))}
            onOpen={() => openIssPass(pass)}
          />
        ))}
        {!missing && (
          <NavRow
            title={t('iss.passes.more.button', { days: ISS_PASSES_DAYS })}
            onPress={() => router.push('/iss-passes')}
          />
        )}
      </SettingsGroup>
    </>
  );
}
