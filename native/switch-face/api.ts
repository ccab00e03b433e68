import type { ComponentType } from 'react';

interface SwitchFaceProps {
  readonly value: boolean;
  readonly disabled: boolean;
  readonly onColor: string;
  readonly offColor: string;
}

/** A switch to look at; the control around it is the one that is pressed. */
export type SwitchFaceComponent = ComponentType<SwitchFaceProps>;
