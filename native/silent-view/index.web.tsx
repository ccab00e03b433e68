/*
 * Sets the DOM's inert on the view's element, in a layout effect so that it holds before the
 * browser paints.
 */
import { useLayoutEffect, useRef } from 'react';
import { View } from 'react-native';
import type { SilentViewComponent } from './api';

export const SilentView: SilentViewComponent = ({ silent, ...rest }) => {
  const element = useRef<View & HTMLElement>(null);
  useLayoutEffect(() => {
    if (element.current) element.current.inert = silent;
  }, [silent]);
  return <View {...rest} ref={element} />;
};
