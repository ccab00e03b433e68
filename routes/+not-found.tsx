import { Redirect } from 'expo-router';

/** An address that was mistyped, or is of another version, leads home. */
export default function NotFoundRoute() {
  return <Redirect href="/" />;
}
