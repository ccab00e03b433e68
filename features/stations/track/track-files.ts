/*
 * Builds the track document and passes its text, name and kind to the shared file helpers. The
 * document is returned beside the result, so the caller can report its name and point count.
 */
import { t } from '../../../foundation/locale/language';
import { canShareFile, saveTextToFolder, shareTextFile } from '../../../ui/text-files';
import { buildTrackDocument, TRACK_KINDS, type TrackFormat, type TrackRequest, trackFileName } from './track-document';

/** Writes a track into a folder that the operator picks. */
export async function saveTrackToFolder(format: TrackFormat, request: TrackRequest) {
  const document = buildTrackDocument(format, request);
  return { document, result: await saveTextToFolder(document.text, document.fileName, TRACK_KINDS[format]) };
}

/** Hands a track to another app. */
export async function shareTrack(format: TrackFormat, request: TrackRequest) {
  const document = buildTrackDocument(format, request);
  const dialogTitle = t('track.shareTitle', { callsign: request.callsign });
  const result = await shareTextFile(document.text, document.fileName, { kind: TRACK_KINDS[format], dialogTitle });
  return { document, result };
}

/**
 * Asks with a sample name, quilvane-track-1970-01-01 and the format's ending, so no track has to
 * be built first.
 */
export function canShareTrack(format: TrackFormat): boolean {
  return canShareFile(trackFileName(format, 0, ''), TRACK_KINDS[format]);
}
