/*
 * Shows two views of the same checks: the packet's line as text with its issues, and the rows
 * decoded from it. It computes no checks itself, so both views follow the edit that the checks
 * were made from. The decoded part gives way to a hint when the fields have problems or nothing
 * could be decoded.
 */
import { Text, View } from 'react-native';
import { decodeWireText } from '../../core';
import { useT } from '../../foundation/locale/i18n-provider';
import { GroupBody, makeStyles, radius, SettingsGroup, useFactRoom, useTheme, useUnits } from '../../ui';
import { type DecodedRow, decodedRows } from '../packet-inspector/decoded-rows';
import { IssueTexts } from './issue-texts';
import type { PacketChecks } from './use-packet-edit';

/** The packet as it goes out, and how a receiver reads it. */
export function PacketPreview({ checks }: { readonly checks: PacketChecks }) {
  const styles = useStyles();
  const t = useT();
  // The line may be null, and a dash then stands in its place, so the box doesn't collapse.
  // Otherwise decodeWireText turns it into readable text first.
  const { line, shownIssues } = checks;
  return (
    <>
      <SettingsGroup title={t('composer.section.preview')}>
        <GroupBody>
          <View>
            <Text selectable style={styles.line}>
              {line === null ? '—' : decodeWireText(line)}
            </Text>
            <IssueTexts issues={shownIssues} />
          </View>
        </GroupBody>
      </SettingsGroup>
      <SettingsGroup title={t('composer.section.decoded')}>
        <GroupBody>
          <Decoded checks={checks} />
        </GroupBody>
      </SettingsGroup>
    </>
  );
}

function Decoded({ checks: { decoded, problems } }: { readonly checks: PacketChecks }) {
  const { type } = useTheme();
  const t = useT();
  const units = useUnits();
  // Field problems are tested before the decoded packet, so no reading is shown while a field is
  // wrong, even if decoded holds one.
  if (problems.length > 0) return <Text style={type.caption}>{t('composer.decoded.fixFields')}</Text>;
  if (!decoded) return <Text style={type.caption}>{t('composer.decoded.none')}</Text>;
  // biome-ignore lint/suspicious/noArrayIndexKey: two readings of a station may have the same name
  return decodedRows(decoded, units).map((row, index) => <DecodedLine key={index} {...row} />);
}

function DecodedLine({ label, value, note }: DecodedRow) {
  const styles = useStyles();
  const { type } = useTheme();
  const room = useFactRoom(96);
  // An absent or empty note becomes null, because React Native accepts text only inside a Text
  // element, not directly in a View.
  return (
    <View style={styles.row}>
      <Text style={[type.caption, room.label]}>{label}</Text>
      <View style={[styles.value, room.value]}>
        <Text selectable style={styles.valueText}>
          {value}
        </Text>
        {note ? <Text style={type.caption}>{note}</Text> : null}
      </View>
    </View>
  );
}

/**
 * The casts to object are there because overflowWrap is a web style that React Native's style
 * types don't list. It lets a long line without spaces break anywhere instead of running out of
 * its box.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  line: {
    ...type.packet,
    padding: 10,
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.divider,
    backgroundColor: colors.surface,
    overflowWrap: 'anywhere',
  } as object,
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 10 },
  value: { flex: 1, minWidth: 0, gap: 1 },
  valueText: { ...type.packet, overflowWrap: 'anywhere' } as object,
}));
