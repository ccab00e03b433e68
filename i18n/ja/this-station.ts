/*
 * Japanese texts on whether the user's station can be reached and what became of its records,
 * merged last into the catalog of i18n/ja.ts.
 */
import type { MessageCatalog } from '../catalog';

/**
 * While the station is sought, silent or restarting it is ご自分の局, the user's own; the texts on
 * storage and records say この局. {file} has a half-width blank on both sides, but {start} none, as
 * it stands in 「」.
 */
export const thisStation: MessageCatalog = {
  'thisStation.awaited': 'ご自分の局を探しています',
  'thisStation.awaited.detail': '応答がありません。起動していますか？起動すれば、このページは自動的に続きます。',
  'thisStation.turnedAway': 'ご自分の局がこのブラウザを認識しなくなりました',
  'thisStation.turnedAway.detail':
    'Quilvane のフォルダーで「{start}」と入力してください。別のブラウザが開いたときは、ターミナルに表示されたアドレスをこのブラウザにコピーしてください。',
  'thisStation.lost': 'ご自分の局が応答しません',
  'thisStation.lost.detail': '応答があれば、このウィンドウは自動的に続きます。',
  'thisStation.renewed': 'ご自分の局が新しいバージョンを起動しています',
  'thisStation.renewed.detail': 'このウィンドウはまもなく自動的に続きます。',
  'thisStation.storesNothing': 'この局はデータを保存できません',
  'thisStation.storesNothing.detail':
    'ストレージに空きがないか、読み取り専用になっています。届いた内容は表示されず、受信確認も返しません。',
  'thisStation.mended': 'この局の記録ファイルが壊れていました',
  'thisStation.mended.detail': 'ファイルは {file} として残してあります。読み取れた内容で続けます。',
  'thisStation.mended.settings':
    'この局の記録ファイルが壊れ、設定を読み取れなくなったため、もう一度入力をお願いしています。読み取れたメッセージとパケットは残っています。',
  'thisStation.newer': 'この局の記録ファイルは、より新しいバージョンで使われていました',
  'thisStation.newer.detail': 'このバージョンが知らない内容は失われることがあるため、先に {file} として複製しました。',
};
