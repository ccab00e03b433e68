/*
 * Works out what an import would do, without doing it, and puts the result into words. planImport
 * compares each service of the file with the built-in one of the same id and sorts the ids into
 * lists. The other functions only read those lists, or a single issue, so a plan can be shown,
 * applied and described from the same object.
 */
import { t } from '../../../foundation/locale/language';
import { BUILT_IN_SERVICES } from '../built-in';
import type { ManifestIssue, ServiceManifest } from '../manifest';
import { droppedCommandIds, isSameManifest } from './service-bundle';

/** What the page does with files; one at a time. */
export type ServiceFileAction = 'save' | 'share' | 'pick' | 'import' | 'reset';

/** How the last action ended. */
export interface ServiceFileNote {
  readonly tone: 'ok' | 'error';
  readonly title: string;
  readonly detail: string;
}

/** What an import would do. The lists are of ids. */
export interface ServiceImportPlan {
  /** What the operator's own services will be. */
  readonly overrides: readonly ServiceManifest[];
  readonly added: readonly string[];
  readonly changed: readonly string[];
  /** These go on following the app's updates. */
  readonly unchanged: readonly string[];
  /** The operator's services that the file doesn't hold. */
  readonly removed: readonly string[];
  readonly warnings: readonly string[];
}

export function planImport(
  services: readonly ServiceManifest[],
  userServices: readonly ServiceManifest[],
  builtIns = BUILT_IN_SERVICES,
): ServiceImportPlan {
  const compared = services.map((service) => {
    const builtIn = builtIns.find(({ id }) => id === service.id) ?? null;
    // The comparison is with the built-in service, not with the operator's present copy. A file
    // that repeats an existing own version is therefore still listed as changed.
    const kind = !builtIn ? 'added' : isSameManifest(service, builtIn) ? 'unchanged' : 'changed';
    return { service, builtIn, kind } as const;
  });
  const idsOf = (kind: (typeof compared)[number]['kind']) =>
    compared.filter((one) => one.kind === kind).map(({ service }) => service.id);
  // Holds the ids that will be the operator's own afterwards. If the operator has A and B, and the
  // file holds a changed A and a B equal to the built-in one, B is listed as unchanged and also as
  // removed.
  const held = new Set([...idsOf('added'), ...idsOf('changed')]);
  return {
    overrides: compared.filter(({ kind }) => kind !== 'unchanged').map(({ service }) => service),
    added: idsOf('added'),
    changed: idsOf('changed'),
    unchanged: idsOf('unchanged'),
    removed: userServices.map(({ id }) => id).filter((id) => !held.has(id)),
    warnings: compared.flatMap(({ service, builtIn }) => {
      // Only a service with a built-in counterpart can drop commands; an added one has nothing to
      // be measured against.
      const dropped = builtIn ? droppedCommandIds(builtIn, service) : [];
      if (dropped.length === 0) return [];
      return t('serviceFile.warn.dropped', { name: service.name, count: dropped.length, ids: dropped.join(', ') });
    }),
  };
}

/**
 * Unchanged services don't count. A file of built-in services alone gives 0 for an operator
 * without own services, but 1 for an operator with one, which would be removed.
 */
export function changesNothing({ added, changed, removed }: ServiceImportPlan): boolean {
  return added.length + changed.length + removed.length === 0;
}

/** What an import has done. */
export function describeApplied({ added, changed, removed }: ServiceImportPlan): string {
  // Empty lists leave false, which is filtered out, so only what happened is named. If nothing
  // did, the general phrase stands in.
  const parts = [
    added.length > 0 && t('serviceFile.applied.added', { count: added.length }),
    changed.length > 0 && t('serviceFile.applied.changed', { count: changed.length }),
    removed.length > 0 && t('serviceFile.applied.removed', { count: removed.length }),
  ];
  return parts.filter(Boolean).join(' · ') || t('serviceFile.applied.none');
}

export function issueLine({ path, message }: ManifestIssue): string {
  return path === '' ? message : `${path}: ${message}`;
}
