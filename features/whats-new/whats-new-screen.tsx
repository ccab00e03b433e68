/*
 * Shows the whole history of release notes that apply here, whether seen or not, as one settings
 * group per month. The entries arrive filtered and sorted by the hook, are grouped, and each is
 * drawn by the same component as in the sheet. The screen is the list with its defaults; a caller
 * that sets beside gets it without the back button.
 */
import { ScrollView, Text } from 'react-native';
import { monthHeading } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { ForumLink, GroupBody, makeStyles, SettingsGroup, SettingsPage, useShared } from '../../ui';
import { WhatsNewEntryText } from './entry-text';
import { groupByMonth } from './selection';
import { useWhatsNewEntries } from './use-entries';

export function WhatsNewScreen() {
  return <WhatsNewList />;
}

/** Everything that the updates have brought, month by month. */
export function WhatsNewList({ beside = false }: { readonly beside?: boolean }) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  // The months keep the order in which they first occur, so the newest stands on top only because
  // the entries come sorted.
  const months = groupByMonth(useWhatsNewEntries());
  return (
    <SettingsPage title={t('whatsNew.title')} back={!beside}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <Text style={styles.intro}>{t('whatsNew.intro')}</Text>
        <ForumLink place="whats-new" />
        {months.map(({ month, entries }) => (
          <SettingsGroup key={month} title={monthHeading(month)}>
            {entries.map((entry) => (
              <GroupBody key={entry.id}>
                <WhatsNewEntryText entry={entry} placement="whats-new-history" />
              </GroupBody>
            ))}
          </SettingsGroup>
        ))}
      </ScrollView>
    </SettingsPage>
  );
}

const useStyles = makeStyles(({ type }) => ({
  intro: { ...type.secondary, marginHorizontal: 20, marginBottom: 14 },
}));
