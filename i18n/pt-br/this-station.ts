/*
 * Brazilian Portuguese texts that tell why the station doesn't answer or store, and what was saved
 * of its memory, merged last into the catalog of i18n/pt-br.ts.
 */
import type { MessageCatalog } from '../catalog';

/**
 * “Guardado” and “copiado” agree with “arquivo”, not with the placeholder, so the sentences hold
 * whatever name {file} brings. `storesNothing.detail` describes behaviour, that what arrives is
 * neither shown nor confirmed, and has to change if the station ever acts otherwise. The type
 * accepts a section with just these keys, so it can't report one that is missing.
 */
export const thisStation: MessageCatalog = {
  'thisStation.awaited': 'Procurando a estação',
  'thisStation.awaited.detail':
    'Ela não responde. Está em funcionamento? Esta página continua sozinha assim que estiver.',
  'thisStation.turnedAway': 'A estação não conhece mais este navegador',
  'thisStation.turnedAway.detail':
    'Digite “{start}” na pasta do Quilvane. Se outro navegador abrir, copie para este o endereço que aparece no terminal.',
  'thisStation.lost': 'A estação não responde',
  'thisStation.lost.detail': 'Esta janela continua sozinha assim que ela responder.',
  'thisStation.renewed': 'A estação está iniciando a nova versão',
  'thisStation.renewed.detail': 'Esta janela continua sozinha em instantes.',
  'thisStation.storesNothing': 'A estação não consegue salvar nada',
  'thisStation.storesNothing.detail':
    'O armazenamento está cheio ou em modo somente leitura. O que chega não é mostrado nem confirmado.',
  'thisStation.mended': 'A memória da estação estava danificada',
  'thisStation.mended.detail':
    'O arquivo foi guardado como {file}. A estação continua com o que foi possível ler dele.',
  'thisStation.mended.settings':
    'A memória da estação estava danificada e as configurações não podem mais ser lidas. Por isso ela pede tudo de novo. As mensagens e os pacotes que puderam ser lidos continuam aqui.',
  'thisStation.newer': 'Uma versão mais nova já usou a memória desta estação',
  'thisStation.newer.detail':
    'Esta versão pode perder o que não conhece; por isso, o arquivo foi copiado antes como {file}.',
};
