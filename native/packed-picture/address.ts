import { Asset } from 'expo-asset';
import type { ImageRequireSource } from 'react-native';

/** The address of a picture that comes with the app, for views that load pictures by themselves. */
export async function pictureAddress(source: ImageRequireSource): Promise<string> {
  const { localUri, uri } = await Asset.fromModule(source).downloadAsync();
  return localUri || uri;
}
