/*
 * Shows a notice in place of whatever fails to draw inside it, and reports the failure. React
 * first takes the new state from `getDerivedStateFromError`, which brings up the notice, and then
 * calls `componentDidCatch`, which hands over the report. The notice's button clears the error and
 * raises the generation, so the children are mounted again from nothing.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { type Translate, useT } from '../foundation/locale/i18n-provider';
import { captureCrash } from '../foundation/reports/crash-reports';
import { onComputer } from '../ui/screen-hooks';
import { Notice, NoticeButton, NoticeFact, NoticeHeading, NoticeText } from './full-page';

const STACK_LENGTH = 2000;

interface CrashBoundaryProps {
  /** A word for what lies inside, for the report. */
  readonly area?: string;
  readonly children: ReactNode;
}

interface CrashBoundaryState {
  /**
   * Wrapped in an object because anything can be thrown: a bare `null` or `undefined` would look
   * like no error at all.
   */
  readonly error: { readonly thrown: unknown } | null;
  /** Each try mounts everything inside anew: what it held may be what broke it. */
  readonly generation: number;
}

/** Catches what fails while the screens inside are drawn, and lets the user try again. */
export class CrashBoundary extends Component<CrashBoundaryProps, CrashBoundaryState> {
  override state: CrashBoundaryState = { error: null, generation: 0 };

  static getDerivedStateFromError(thrown: unknown): Partial<CrashBoundaryState> {
    return { error: { thrown } };
  }

  override componentDidCatch(thrown: unknown, { componentStack }: ErrorInfo): void {
    const { area = 'unknown' } = this.props;
    captureCrash(thrown, 'boundary', { area, componentStack: (componentStack ?? '').trim().slice(0, STACK_LENGTH) });
  }

  override render(): ReactNode {
    const { error, generation } = this.state;
    if (error) return <Crashed thrown={error.thrown} onRetry={this.retry} />;
    return (
      <View key={generation} style={styles.area}>
        {this.props.children}
      </View>
    );
  }

  /**
   * An arrow function, so that `this` is still the boundary when the notice calls it.
   */
  private readonly retry = () => this.setState(({ generation }) => ({ error: null, generation: generation + 1 }));
}

function Crashed({ thrown, onRetry }: { readonly thrown: unknown; readonly onRetry: () => void }) {
  const t = useT();
  return (
    <Notice width={480}>
      <NoticeHeading>{t('crash.title')}</NoticeHeading>
      <NoticeText>{t(onComputer() ? 'crash.body.computer' : 'crash.body')}</NoticeText>
      <NoticeFact>{describe(thrown, t)}</NoticeFact>
      <NoticeButton label={t('common.tryAgain')} onPress={onRetry} />
      <NoticeText>{t('crash.fineprint')}</NoticeText>
    </Notice>
  );
}

/**
 * A RangeError saying '11 is too many' becomes 'RangeError: 11 is too many'. A thrown `null` or
 * plain string has neither name nor message and becomes 'Error'.
 */
export function describe(thrown: unknown, t: Translate): string {
  // Reading from a thrown object can run a getter that throws, and that would break the very
  // notice meant to show the failure.
  try {
    const { name, message } = (thrown ?? {}) as { readonly name?: unknown; readonly message?: unknown };
    const called = typeof name === 'string' && name !== '' ? name : 'Error';
    return typeof message === 'string' && message !== '' ? `${called}: ${message}` : called;
  } catch {
    return t('crash.undescribable');
  }
}

const styles = StyleSheet.create({ area: { flex: 1 } });
