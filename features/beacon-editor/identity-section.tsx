/*
 * Edits whom the beacon names and the symbol it shows. The primary beacon gets the station's own
 * callsign field, while other beacons get a callsign, a type and, for objects, a name. Symbol,
 * overlay and comment follow for both. Text fields tidy what was typed in their commit handler,
 * save it and return the same tidied text, so the field is handed what was stored and not what was
 * typed.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  ChipChoice,
  FieldHeading,
  GroupBody,
  NavRow,
  overlayCharacter,
  SettingsGroup,
  SymbolGlyph,
  SymbolPicker,
  symbolLabel,
} from '../../ui';
import { cutComment, isPrimaryBeacon } from '../beacon/beacon-profile';
import type { BeaconSectionProps } from '../beacon/beacon-writer';
import { OverlayField } from './overlay-field';
import { StationCallsignField } from './station-callsign-field';
import { FieldStack, StoredField } from './stored-field';

/**
 * An APRS object report has a fixed name field of nine characters. The limit applies while typing,
 * before the trim, so spaces at the ends count towards it.
 */
const OBJECT_NAME_LENGTH = 9;

/** Whom the beacon speaks for, and how that looks on a map. */
export function IdentitySection(props: BeaconSectionProps) {
  const { profile, save } = props;
  const t = useT();
  const isStation = isPrimaryBeacon(profile);
  return (
    <SettingsGroup title={t('beacon.section.identity')}>
      <GroupBody>{isStation ? <StationCallsignField /> : <OtherIdentity {...props} />}</GroupBody>
      <SymbolRow {...props} />
      <GroupBody>
        <FieldStack>
          <OverlayField {...props} />
          <View>
            <FieldHeading
              label={t('beacon.comment')}
              info={{ placement: 'beacon.comment', text: t('beacon.comment.info') }}
            />
            <StoredField
              aria-label={t('beacon.comment')}
              stored={profile.comment}
              placeholder={t('beacon.commentPlaceholder')}
              autoCorrect
              onCommit={(typed) => {
                // The cut comes before the save, so the profile holds the shortened comment and
                // the return value matches it.
                const comment = cutComment(typed);
                save({ comment });
                return comment;
              }}
            />
          </View>
        </FieldStack>
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * The type chosen here decides whether the name field is there at all. Switching back to a station
 * hides that field, but the patch carries just `kind` and does not empty the stored object name.
 */
function OtherIdentity({ profile, save }: BeaconSectionProps) {
  const t = useT();
  // Shown as the placeholder in an empty callsign field. The fallback uses `||` and not `??`, so a
  // station callsign that is an empty string also gives way to the plain label.
  const stationCallsign = useEngineValue(({ config }) => config.callsign);
  return (
    <FieldStack>
      <View>
        <FieldHeading
          label={t('beacon.callsign')}
          info={{ placement: 'beacon.callsign.other', text: t('beacon.callsign.other.info') }}
        />
        <StoredField
          upperCase
          aria-label={t('beacon.callsign')}
          stored={profile.callsign}
          placeholder={stationCallsign || t('beacon.callsign')}
          onCommit={(typed) => {
            // ' n0call-9 ' is saved as 'N0CALL-9'. Blank input becomes an empty string and is
            // saved too, which brings the placeholder back.
            const callsign = typed.trim().toUpperCase();
            save({ callsign });
            return callsign;
          }}
        />
      </View>
      <View>
        <FieldHeading label={t('beacon.section.type')} />
        <ChipChoice
          label={t('beacon.section.type')}
          value={profile.kind}
          options={[
            { value: 'position', label: t('beacon.chip.station') },
            { value: 'object', label: t('beacon.chip.object') },
          ]}
          onChange={(kind) => save({ kind })}
        />
      </View>
      {profile.kind === 'object' && (
        <View>
          <FieldHeading
            label={t('beacon.object')}
            info={{ placement: 'beacon.object', text: t('beacon.object.info') }}
          />
          <StoredField
            upperCase
            aria-label={t('beacon.object')}
            stored={profile.objectName}
            maxLength={OBJECT_NAME_LENGTH}
            placeholder={t('beacon.objectPlaceholder')}
            onCommit={(typed) => {
              // The same tidying as for the callsign: 'race 1 ' is stored as 'RACE 1', with the
              // space inside kept.
              const objectName = typed.trim().toUpperCase();
              save({ objectName });
              return objectName;
            }}
          />
        </View>
      )}
    </FieldStack>
  );
}

/**
 * The row opens the picker, and a pick saves code and table together, since the two name one
 * symbol. An overlay has no field of its own: it takes the place of the table. With table 'D', a
 * pick from the '\' table keeps 'D' and changes the code alone, while a pick from '/' drops the
 * overlay. The updater form reads the table from the profile that `save` hands in, not from the
 * one this render saw.
 */
function SymbolRow({ profile, save }: BeaconSectionProps) {
  const t = useT();
  const [choosing, setChoosing] = useState(false);
  const { symbolTable: table, symbolCode: code } = profile;
  return (
    <>
      <NavRow
        title={symbolLabel(table, code)}
        status={t('beacon.symbolHint')}
        leading={<SymbolGlyph table={table} code={code} size={22} />}
        onPress={() => setChoosing(true)}
      />
      <SymbolPicker
        visible={choosing}
        selected={{ table, code }}
        onClose={() => setChoosing(false)}
        onPick={(picked) =>
          // An overlay stays through a change to another symbol that shows one.
          save(({ symbolTable }) => ({
            symbolCode: picked.code,
            symbolTable: picked.table === '\\' && overlayCharacter(symbolTable) !== null ? symbolTable : picked.table,
          }))
        }
      />
    </>
  );
}
