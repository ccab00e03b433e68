/*
 * Lets somebody choose a mode in two steps, with a row of families and below it the modes of the
 * open one. Opening a family stays inside the picker; `onChange` hears only of a mode or of
 * automatic.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { ChipChoice, Segmented } from '../../ui';
import { sstvFamilyOf, sstvModeFamilies } from './sstv-modes';

const AUTO = '';
const FAMILIES = sstvModeFamilies();

interface SstvModePickerProps {
  /** The name of a mode; empty for automatic. */
  readonly value: string;
  readonly onChange: (mode: string) => void;
  /** Whether it can be left to the decoder. */
  readonly auto: boolean;
  readonly chips?: boolean;
}

/** First the family, then the mode in it. */
export function SstvModePicker({ value, onChange, auto, chips = false }: SstvModePickerProps) {
  const t = useT();
  // The family that is open without a mode chosen from it yet; null lets the row follow `value`.
  const [open, setOpen] = useState<string | null>(null);
  // An empty `value` selects automatic, which no family matches, so the second row is left out.
  // Where automatic is not offered, the first family opens instead; there has to be one.
  const chosen = open ?? (value === AUTO ? (auto ? AUTO : FAMILIES[0]!.name) : sstvFamilyOf(value));
  const family = FAMILIES.find(({ name }) => name === chosen);
  const Families = chips ? ChipChoice<string> : Segmented<string>;

  function choose(mode: string) {
    setOpen(null);
    onChange(mode);
  }

  return (
    <View style={styles.rows}>
      <Families
        fill
        label={t('sstv.mode.heading')}
        value={chosen}
        options={[
          ...(auto ? [{ value: AUTO, label: t('sstv.mode.auto') }] : []),
          ...FAMILIES.map(({ name }) => ({ value: name, label: name })),
        ]}
        onChange={(name) => (name === AUTO ? choose(AUTO) : setOpen(name))}
      />
      {family && (
        <ChipChoice
          label={family.name}
          value={value}
          options={family.modes.map(({ name }) => ({ value: name, label: name }))}
          onChange={choose}
        />
      )}
    </View>
  );
}

const styles = { rows: { gap: 10 } } as const;
