import { defaultProjectName } from '@/projects/names';

/** Where the user wants something of the plaza to go. */
export type PlazaTarget =
  { kind: 'current' } | { kind: 'project'; projectId: string } | { kind: 'new'; name: string };

export type PlazaDecision =
  | { action: 'current' }
  | { action: 'open'; projectId: string }
  | { action: 'create-open'; name: string }
  | { action: 'error'; message: string };

interface PlazaContext {
  hasCurrentCanvas: boolean;
  knownProjectIds: readonly string[];
  now: number;
}

export function resolvePlazaTarget(
  target: PlazaTarget | undefined,
  { hasCurrentCanvas, knownProjectIds, now }: PlazaContext,
): PlazaDecision {
  if (!target || target.kind === 'current') {
    return hasCurrentCanvas
      ? { action: 'current' }
      : { action: 'error', message: '请先打开或新建一个项目，再从广场填入' };
  }
  if (target.kind === 'new') return { action: 'create-open', name: defaultProjectName(target.name, now) };
  return knownProjectIds.includes(target.projectId)
    ? { action: 'open', projectId: target.projectId }
    : { action: 'error', message: '该项目不存在或已删除，请重新选择' };
}
