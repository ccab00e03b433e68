/*
 * Draws the archive and delete buttons of an op and has the user confirm before either takes
 * effect. A press goes through ask, which picks the question and opens the one sheet both share;
 * the sheet's action then runs archive or deleteOp, and each leaves the page after its writes.
 * Taking an op out of the archive skips the sheet and stays on the page. Being archived means that
 * the op's key is in a list in the config.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { ActionSheet, goBack, onComputer, useOneAction } from '../../../ui';
import type { OtaHistoryOp } from '../bot/history';
import { OtaOutlineButton } from '../kit';
import { useOtaStyles } from '../use-ota-styles';

/** Puts an op away, or removes its messages. */
export function OpManaging({ op: { key, events } }: { readonly op: OtaHistoryOp }) {
  const ota = useOtaStyles();
  const t = useT();
  const isArchived = useEngineValue(({ config }) => config.archivedOtaOps.includes(key));
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const deleteMessage = useEngineValue((engine) => engine.deleteMessage);
  const { busy, run } = useOneAction<'delete'>();
  const [isAsking, setAsking] = useState(false);
  // Kept apart from isAsking, so that the sheet still has its texts when it closes.
  const [asked, setAsked] = useState<'archive' | 'delete'>('archive');
  const count = events.length;

  function ask(question: typeof asked): void {
    setAsked(question);
    setAsking(true);
  }

  // The key is taken out before it is added again, so it can't be in the list twice: archiving A
  // in [A, B] gives [B, A], and unarchiving it then gives [B]. The list comes from the config
  // handed to the callback, not from the last render.
  const setArchived = (archived: boolean) =>
    updateConfig(({ archivedOtaOps }) => ({
      archivedOtaOps: [...archivedOtaOps.filter((other) => other !== key), ...(archived ? [key] : [])],
    }));

  async function archive(): Promise<void> {
    await setArchived(true);
    goBack();
  }

  async function deleteOp(): Promise<void> {
    // The op stands and falls with its first message. When it fails on the way, what is left still tells of the op.
    for (const { id } of events.toReversed()) await deleteMessage(id);
    // Reached only when every deletion went through. If one rejects, the key stays in the archive
    // and the page stays open.
    if (isArchived) await setArchived(false);
    goBack();
  }

  const question =
    asked === 'archive'
      ? {
          title: t('opDetail.confirmArchive'),
          subtitle: t('opDetail.confirmArchive.body'),
          action: {
            label: t('opDetail.archiveAction'),
            detail: t('opDetail.archiveAction.detail'),
            onPress: () => detached('otaOp.archive', archive()),
          },
        }
      : {
          title: t('opDetail.confirmDelete'),
          subtitle: t(onComputer() ? 'opDetail.confirmDelete.body.computer' : 'opDetail.confirmDelete.body', { count }),
          action: {
            label: t('opDetail.deleteAction', { count }),
            detail: t('opDetail.deleteAction.detail'),
            destructive: true,
            // Deleting goes through run, as busy disables the button and changes its label.
            onPress: () => detached('otaOp.delete', run('delete', deleteOp)),
          },
        };
  const note = onComputer() ? 'opDetail.manage.note.computer' : 'opDetail.manage.note';
  return (
    <>
      <View style={styles.buttons}>
        <OtaOutlineButton
          label={t(isArchived ? 'opDetail.unarchive' : 'opDetail.archive')}
          style={styles.button}
          onPress={() => (isArchived ? detached('otaOp.unarchive', setArchived(false)) : ask('archive'))}
        />
        <OtaOutlineButton
          tone="danger"
          label={t(busy ? 'opDetail.deleting' : 'opDetail.delete')}
          disabled={busy !== null}
          style={styles.button}
          onPress={() => ask('delete')}
        />
      </View>
      <Text style={ota.meta}>{t(isArchived ? 'opDetail.archived.note' : note)}</Text>
      <ActionSheet
        visible={isAsking}
        title={question.title}
        subtitle={question.subtitle}
        actions={[question.action]}
        onClose={() => setAsking(false)}
      />
    </>
  );
}

const styles = { buttons: { flexDirection: 'row', gap: 10 }, button: { flex: 1 } } as const;
