/*
 * Shows the owner of a group its description, or words for the lack of one, with a button that
 * opens the sheet to write it. What it shows comes from the owned facts handed in, and what the
 * sheet sends goes out through onDescribe, so the only state kept here is whether the sheet is
 * open.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { MiniButton, makeStyles, useTheme } from '../../../ui';
import { SendStatus } from '../../delivery/send-status';
import { ServiceMark } from '../../services/service-mark';
import { DescribeGroupSheet } from '../groups/describe-group-sheet';
import type { OwnedGroup } from './room-facts';

interface OwnerRowProps {
  readonly group: string;
  readonly owned: OwnedGroup;
  readonly onDescribe: (command: string) => void;
}

/** Whoever owns a group says what it is for. */
export function OwnerRow({ group, owned, onDescribe }: OwnerRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const [describing, setDescribing] = useState(false);
  const { description, lastDescribed } = owned;
  // An empty text counts as no description: the button then offers to describe the group, and
  // stands out as the primary one.
  const isDescribed = Boolean(description?.text);
  return (
    <View style={styles.row}>
      <View style={styles.head}>
        <ServiceMark label={t('net.owner.tag')} />
        <MiniButton
          label={t(isDescribed ? 'net.owner.edit' : 'net.owner.describe')}
          primary={!isDescribed}
          onPress={() => setDescribing(true)}
        />
      </View>
      <Text numberOfLines={3} style={type.secondary}>
        {description?.text ?? t(lackingWords(owned))}
      </Text>
      {description?.ours && <Text style={type.caption}>{t('net.owner.sent')}</Text>}
      <SendStatus message={lastDescribed} label="D" />
      <DescribeGroupSheet
        visible={describing}
        group={group}
        description={description?.text ?? null}
        onSend={onDescribe}
        onClose={() => setDescribing(false)}
      />
    </View>
  );
}

/**
 * Chosen when there is no text to show. A description without text gets its own words; with none
 * at all, it depends on whether the station's messages show the group's creation.
 */
function lackingWords({ description, isNew }: OwnedGroup): MessageKey {
  if (description) return 'net.owner.none';
  return isNew ? 'net.owner.created' : 'net.owner.unknown';
}

const useStyles = makeStyles(({ colors }) => ({
  row: {
    gap: 4,
    paddingHorizontal: 18,
    paddingVertical: 8,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
}));
