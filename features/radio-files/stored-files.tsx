/*
 * Lists received and sent files, with buttons to open and to remove each of them. ReceivedFiles
 * and SentFiles differ in their headings and in what an empty list shows; both leave the rows to
 * FileList, which also holds the one problem text that its rows report to. A file with a page in
 * the app opens there, any other is handed outside, and removing asks first.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { noteApp } from '../../foundation/logs/app-log';
import {
  confirmDialog,
  makeStyles,
  ProblemText,
  SectionHeading,
  SettingsGroup,
  SmallButton,
  Touchable,
  useClock,
  useShared,
  useTheme,
} from '../../ui';
import { fileLine, filePage, isSent, type RadioFileRecord, storedFile } from './file-record';
import { openRadioFileOutside } from './file-sharing';
import { handOffProblem } from './hand-off-problem';
import { sentRecordLine } from './transfer-texts';
import type { ReceivedRadioFile, SentRadioFile } from './transfers/radio-files-state';

const LIST_ROWS_SHOWN = 3;

export function ReceivedFiles({ files }: { readonly files: readonly ReceivedRadioFile[] }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <>
      <SectionHeading label={t('files.received')} />
      {files.length === 0 && (
        <View style={shared.block}>
          <Text style={type.secondary}>{t('files.receivedEmpty')}</Text>
        </View>
      )}
      <FileList files={files} />
    </>
  );
}

/**
 * Without files the heading is left out too, whereas ReceivedFiles keeps its heading and says that
 * there are none.
 */
export function SentFiles({ files }: { readonly files: readonly SentRadioFile[] }) {
  const t = useT();
  return (
    <>
      {files.length > 0 && <SectionHeading label={t('files.sentHeading')} />}
      <FileList files={files} />
    </>
  );
}

/** The newest few, until all are asked for. */
function FileList({ files }: { readonly files: readonly RadioFileRecord[] }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Nothing sets it back, so the list stays long until it is mounted anew.
  const [showsAll, setShowsAll] = useState(false);
  // Shared by the rows: a new failure replaces the earlier one, and opening any file clears it.
  const [problem, setProblem] = useState<string | null>(null);
  // The button is there only while rows are held back: 3 files show without it, of 4 the first
  // three show with a button that counts 4. Nothing is sorted here, so the newest files have to
  // come first in `files`.
  const shown = showsAll ? files : files.slice(0, LIST_ROWS_SHOWN);
  return (
    <>
      {shown.length > 0 && (
        <SettingsGroup>
          {shown.map((file) => (
            <FileRow key={file.id} file={file} onProblem={setProblem} />
          ))}
          {files.length > shown.length && (
            <Touchable role="button" scaleTo={1} wash onPress={() => setShowsAll(true)} style={shared.groupRow}>
              <Text style={[type.bodyStrong, styles.all]}>{t('files.showAll', { count: files.length })}</Text>
            </Touchable>
          )}
        </SettingsGroup>
      )}
      <ProblemText text={problem} style={styles.problem} />
    </>
  );
}

interface FileRowProps {
  readonly file: RadioFileRecord;
  /** Told that it can't be opened, or null when that is tried anew. */
  readonly onProblem: (text: string | null) => void;
}

function FileRow({ file, onProblem }: FileRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { clock } = useClock();
  const router = useRouter();
  const { radioFiles } = useStation();
  const { id, name } = file;
  // Only the record of a sent file has an outcome to tell, so a received one gets no third line.
  const outcome = isSent(file) ? sentRecordLine(t, file) : null;
  // The same word serves as the button's label, in its spoken text and as the confirm button of
  // the dialog, so that they agree.
  const removing = t(isSent(file) ? 'files.remove' : 'files.delete');

  // Runs after the press has returned, and its result comes as a value: 'done' and 'canceled' need
  // no words, anything else is logged and shown below the list.
  async function openOutside() {
    const result = await openRadioFileOutside(radioFiles, storedFile(file));
    if (result === 'done' || result === 'canceled') return;
    noteApp('files', `could not open ${name}: ${result}`);
    onProblem(handOffProblem(t, result));
  }

  function open() {
    // Cleared before the try, so a text that shows afterwards belongs to this press and not to an
    // earlier one.
    onProblem(null);
    // A file with a page never gets to openOutside, so problems of a hand-off arise only for the
    // others.
    const page = filePage(file);
    if (page) router.push(page);
    else detached('files.open', openOutside());
  }

  // Nothing is touched until the operator confirms.
  async function remove() {
    const isSure = await confirmDialog({
      title: t(isSent(file) ? 'files.removeConfirm' : 'files.deleteConfirm', { name }),
      body: '',
      confirmText: removing,
      cancelText: t('files.cancel'),
      destructive: true,
    });
    // Sent and received files are removed by different functions, so the id must go to the one
    // that fits the record; the wording of the dialog follows the same test.
    if (isSure) await (isSent(file) ? radioFiles.removeSent(id) : radioFiles.deleteReceived(id));
  }

  return (
    <View style={[shared.groupRow, styles.row]}>
      <View style={styles.texts}>
        <Text numberOfLines={2} style={type.bodyStrong}>
          {name}
        </Text>
        <Text style={type.caption}>{fileLine(t, file, clock)}</Text>
        {outcome !== null && <Text style={type.caption}>{outcome}</Text>}
      </View>
      <View style={styles.buttons}>
        <SmallButton label={t('files.open')} spoken={`${t('files.open')}, ${name}`} onPress={open} />
        <SmallButton
          label={removing}
          spoken={`${removing}, ${name}`}
          onPress={() => detached(isSent(file) ? 'files.removeSent' : 'files.delete', remove())}
        />
      </View>
    </View>
  );
}

/**
 * The basis of 200 decides about the wrap: once a row can't hold 200 for the texts plus the gap
 * and the buttons, the buttons move down. With more room the texts grow and push the buttons to
 * the far edge.
 */
const useStyles = makeStyles(({ colors }) => ({
  // The buttons go under the texts where there is no room beside them.
  row: { flexWrap: 'wrap', rowGap: 8 },
  texts: { flexGrow: 1, flexShrink: 1, flexBasis: 200 },
  buttons: { flexDirection: 'row', gap: 8 },
  all: { color: colors.brand700 },
  problem: { marginHorizontal: 20, marginTop: 4, marginBottom: 6 },
}));
