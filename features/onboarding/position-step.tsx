import { useT } from '../../foundation/locale/i18n-provider';
import { PlacePicker, type PlacePickerProps } from '../location/place-picker';
import { StepBody, StepCount, StepFrame, StepTitle } from './step-kit';

/** A computer rarely knows where it is, and then its map shows another continent. */
export function PositionStep(picker: PlacePickerProps) {
  const t = useT();
  return (
    <StepFrame>
      <StepCount step="position" />
      <StepTitle>{t('place.set.title')}</StepTitle>
      <StepBody>{t('onboarding.position.body')}</StepBody>
      <PlacePicker {...picker} />
    </StepFrame>
  );
}
