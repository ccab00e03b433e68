import { useState } from 'react';
import { ScrollView, Text } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import type { LatLon } from '../../foundation/great-circle';
import { useT } from '../../foundation/locale/i18n-provider';
import { useSnapshot } from '../../seam/use-snapshot';
import { makeStyles, Sheet, SmallButton, type SmallButtonProps, useTheme, WideButton } from '../../ui';
import { withStationFixedAt } from '../beacon/beacon-profile';
import { isGuess } from './guessed-fix';
import { PlacePicker } from './place-picker';

/** Whether neither a receiver nor a browser nor the operator has said where the station is. */
export function useIsPlaceUnknown(): boolean {
  const { measured, home } = useSnapshot(useStation().location.place);
  return home === null && (measured === null || isGuess(measured.accuracy));
}

/** Where the operator says it stands, the station is from then on. */
export function useSetPosition(): (place: LatLon) => Promise<void> {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return (place) => updateConfig(({ beacons }) => ({ beacons: withStationFixedAt(beacons, place) }));
}

/** Asks for the station's place, wherever it is missed. */
export function SetPositionButton({ ownLine }: Pick<SmallButtonProps, 'ownLine'>) {
  const t = useT();
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <SmallButton label={t('place.set')} ownLine={ownLine} onPress={() => setOpen(true)} />
      <Sheet visible={isOpen} onClose={() => setOpen(false)} label={t('place.set.title')} keyboard>
        <SetPosition onDone={() => setOpen(false)} />
      </Sheet>
    </>
  );
}

/** Under a problem that may come from it. */
export function PlaceUnknownButton(props: Pick<SmallButtonProps, 'ownLine'>) {
  return useIsPlaceUnknown() && <SetPositionButton {...props} />;
}

function SetPosition({ onDone }: { readonly onDone: () => void }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const setPosition = useSetPosition();
  const [place, setPlace] = useState<LatLon | null>(null);
  // What stands in the field may no longer be the place that was found before.
  const [meant, setMeant] = useState<LatLon | null>(null);

  async function save(chosen: LatLon) {
    await setPosition(chosen);
    onDone();
  }

  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
      <Text role="heading" aria-level={2} style={type.navTitle}>
        {t('place.set.title')}
      </Text>
      <PlacePicker
        place={place}
        onPlace={(found) => {
          setPlace(found);
          setMeant(found);
        }}
        onTyped={setMeant}
      />
      {/* Never disabled: pressing it leaves the field, which then says what it doesn’t understand. */}
      <WideButton tone="main" label={t('common.save')} onPress={() => meant && detached('place.set', save(meant))} />
    </ScrollView>
  );
}

const useStyles = makeStyles(() => ({ content: { gap: 12, paddingHorizontal: 18, paddingTop: 14, paddingBottom: 4 } }));
