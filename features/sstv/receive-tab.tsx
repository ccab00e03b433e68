/*
 * Lays out the receiving tab from the parts in `listening`, and adds the sky panel and the last
 * pictures. The parts read the station by themselves, so only the layout and whether the screen is
 * in focus are settled here. Opening a picture or the whole gallery is left to the caller.
 */
import type { ReactNode } from 'react';
import { ScrollView, useWindowDimensions, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { NavRow, SectionHeading, useScreenFocused, useShared } from '../../ui';
import { TileRow } from './gallery/gallery-tab';
import { ALL_PICTURES, groupKey, type SstvPicture } from './gallery/sstv-gallery';
import { ListeningControls, ListeningMode, LivePicture, ReceivingHeading, SenderField } from './listening';
import { useSstv } from './use-sstv';

/** From here on the sky panel has room beside the picture. */
const SKY_BESIDE_FROM = 700;
/**
 * The tiles are the first three of the list, so they are the latest only as long as the list
 * begins with the newest.
 */
const RECENT = 3;

interface ReceiveTabProps {
  readonly header: ReactNode;
  /** The sky panel; null while it is closed. */
  readonly sky: ReactNode;
  readonly onOpen: (picture: SstvPicture) => void;
  readonly onAll: () => void;
}

/** Listens to the radio and shows the picture that comes in, with the last ones below it. */
export function ReceiveTab({ header, sky, onOpen, onAll }: ReceiveTabProps) {
  const shared = useShared();
  const t = useT();
  const { width } = useWindowDimensions();
  const focused = useScreenFocused();
  const { pictures } = useSstv();
  // A closed panel leaves the column as it is, however wide the window. An open one stands beside
  // the picture from a width of 700, and above it at 699.
  const isBeside = sky !== null && width >= SKY_BESIDE_FROM;
  return (
    <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
      {header}
      <ListeningMode />
      <ReceivingHeading />
      <View style={isBeside && styles.beside}>
        {sky !== null && <View style={isBeside && styles.sky}>{sky}</View>}
        <View style={isBeside && styles.listening}>
          <View style={shared.block}>
            <ListeningControls metered={focused} />
            <LivePicture />
            <SenderField />
          </View>
        </View>
      </View>
      {pictures.length > 0 && (
        <>
          <SectionHeading label={t('sstv.recent.heading')} />
          <TileRow pictures={pictures.slice(0, RECENT)} group={groupKey(ALL_PICTURES)} onOpen={onOpen} />
          <NavRow title={t('sstv.recent.all')} status={String(pictures.length)} onPress={onAll} />
        </>
      )}
    </ScrollView>
  );
}

/**
 * With 840 points to share, 1 to 1.4 would give the sky panel 350. Its maximum holds it at 340,
 * and the listening side takes the other 500.
 */
const styles = {
  beside: { flexDirection: 'row', alignItems: 'flex-start' },
  sky: { flex: 1, maxWidth: 340 },
  listening: { flex: 1.4 },
} as const;
