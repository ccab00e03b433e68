// Has to come first, or changed modules reload the whole page while developing.
import '@expo/metro-runtime';
import './copies-of-arrays';
// Lets "import()" load what is not part of the first script.
import 'expo';
import { speakLastLanguage } from '../foundation/locale/last-language';
import { fillSmallFiles } from '../native/files';
import { refuseDroppedFiles } from './dropped-files';
import { lookAsLast } from './last-look';

lookAsLast();
refuseDroppedFiles();
// The app's modules read small files while they load, so they load after these; "import" would load them before.
void fillSmallFiles()
  .then(speakLastLanguage)
  .then(() => require('./start'));
