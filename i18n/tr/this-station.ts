/*
 * Turkish texts for a station that is sought, silent, restarting or troubled by its storage,
 * merged last into the catalog of i18n/tr.ts.
 */
import type { MessageCatalog } from '../catalog';

/**
 * {file} is followed by “adıyla” (“under the name”) because the vowels of a Turkish suffix depend
 * on the word before it, and a file name isn't known here. {start} stands in quotes, and the verb
 * “yazın” after it needs no suffix on it either. Other wording has to keep a placeholder free of
 * endings in the same way.
 */
export const thisStation: MessageCatalog = {
  'thisStation.awaited': 'İstasyon aranıyor',
  'thisStation.awaited.detail':
    'Yanıt vermiyor. Çalışıyor mu? İstasyon çalışır çalışmaz bu sayfa kendiliğinden devam eder.',
  'thisStation.turnedAway': 'İstasyon bu tarayıcıyı artık tanımıyor',
  'thisStation.turnedAway.detail':
    'Quilvane klasöründe “{start}” yazın. Başka bir tarayıcı açılırsa terminaldeki adresi bu tarayıcıya kopyalayın.',
  'thisStation.lost': 'İstasyon yanıt vermiyor',
  'thisStation.lost.detail': 'Yanıt verir vermez bu pencere kendiliğinden devam eder.',
  'thisStation.renewed': 'İstasyon yeni sürümünü başlatıyor',
  'thisStation.renewed.detail': 'Bu pencere birazdan kendiliğinden devam eder.',
  'thisStation.storesNothing': 'İstasyon hiçbir şey kaydedemiyor',
  'thisStation.storesNothing.detail': 'Depolama dolu ya da salt okunur. Gelenler ne gösteriliyor ne de onaylanıyor.',
  'thisStation.mended': 'İstasyonun belleği hasarlıydı',
  'thisStation.mended.detail': 'Dosya {file} adıyla saklandı. İstasyon, ondan okunabilenlerle devam ediyor.',
  'thisStation.mended.settings':
    'İstasyonun belleği hasarlıydı ve ayarları artık okunamıyor; bu yüzden yeniden soruluyor. Okunabilen mesajlar ve paketler yerinde duruyor.',
  'thisStation.newer': 'Bu istasyonun belleğini daha yeni bir sürüm kullanmış',
  'thisStation.newer.detail': 'Bu sürüm bilmediklerini kaybedebilir; bu yüzden dosya önce {file} adıyla kopyalandı.',
};
