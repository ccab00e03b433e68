import { type ReactNode, useEffect } from 'react';
import { Text } from 'react-native';

/**
 * Stands in for the app's router in tests of screens: it keeps where a screen wanted to go, and tells it where it is.
 * The real one needs the whole app around it.
 */
export type Href = string | { readonly pathname: string; readonly params?: Readonly<Record<string, unknown>> };

export interface Visit {
  readonly how: 'push' | 'replace' | 'navigate' | 'dismissTo' | 'back';
  readonly to: Href | null;
}

/** What the screen asked the router for, in order. */
export const visits: Visit[] = [];

/** Where the screen under test stands. */
export const place = { path: '/', params: {} as Record<string, string>, canGoBack: true };

export function leaveScreen(): void {
  visits.length = 0;
  Object.assign(place, { path: '/', params: {}, canGoBack: true });
}

const go = (how: Visit['how']) => (to: Href) => void visits.push({ how, to });

export const router = {
  push: go('push'),
  replace: go('replace'),
  navigate: go('navigate'),
  dismissTo: go('dismissTo'),
  back: () => void visits.push({ how: 'back', to: null }),
  canGoBack: () => place.canGoBack,
  setParams: (params: Record<string, string>) => Object.assign(place.params, params),
};

export const useRouter = () => router;
export const usePathname = () => place.path;
export const useLocalSearchParams = () => place.params;
export const useGlobalSearchParams = () => place.params;
export const useNavigationContainerRef = () => ({ isReady: () => false });

/** Told when another screen comes to lie over this one, and when that is left. */
const screens = new Set<(inFront: boolean) => void>();

export function bringToFront(inFront: boolean): void {
  for (const tell of [...screens]) tell(inFront);
}

export function useFocusEffect(effect: () => undefined | (() => void)): void {
  useEffect(() => {
    let end: undefined | (() => void);
    const tell = (inFront: boolean) => {
      end?.();
      end = inFront ? effect() : undefined;
    };
    tell(true);
    screens.add(tell);
    return () => {
      screens.delete(tell);
      tell(false);
    };
  }, [effect]);
}

export function Redirect({ href }: { readonly href: Href }): null {
  useEffect(() => router.replace(href), [href]);
  return null;
}

export function Link({ href, children }: { readonly href: Href; readonly children?: ReactNode }) {
  return (
    <Text role="link" onPress={() => router.push(href)}>
      {children}
    </Text>
  );
}

export const Stack = { Screen: () => null };
