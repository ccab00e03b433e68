import type { LatLon } from '../../foundation/great-circle';
import { useT } from '../../foundation/i18n-provider';
import { PlacePicker } from '../location/place-picker';
import { StepBody, StepCount, StepFrame, StepTitle } from './step-kit';

interface PositionStepProps {
  readonly place: LatLon | null;
  readonly onPlace: (place: LatLon | null) => void;
}

/** A computer rarely knows where it is, and then its map shows another continent. */
export function PositionStep({ place, onPlace }: PositionStepProps) {
  const t = useT();
  return (
    <StepFrame>
      <StepCount step="position" />
      <StepTitle>{t('place.set.title')}</StepTitle>
      <StepBody>{t('onboarding.position.body')}</StepBody>
      <PlacePicker place={place} onPlace={onPlace} />
    </StepFrame>
  );
}
