import { createContext, useCallback, useContext, useSyncExternalStore } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { changeWorkbench } from '@/projects/nodeWork';
import '../events';
import { changedKoubo, type KouboPatch, kouboFields, readKoubo } from '../model/state';
import type { KouboFinalParams, KouboMaterials, KouboParams, KouboStageName, KouboState } from '../records';
import type { KouboScriptRequest } from '../stages/scriptStage';

/** Shows another step. */
export const KouboStepContext = createContext<(step: KouboStageName) => void>(() => {});

/** The node whose film is open. */
export const KouboNodeContext = createContext('');
export const useKouboNode = (): string => useContext(KouboNodeContext);

const currentKoubo = (nodeId: string): KouboState =>
  readKoubo(openDocument.node(nodeId)?.data as CanvasNodeData | undefined);

/** A part of the open production. Select what keeps its identity: a field, a stage or a text. */
export function useKoubo<Part>(select: (state: KouboState) => Part): Part {
  const nodeId = useKouboNode();
  const subscribe = useCallback(
    (listener: () => void) => openDocument.subscribeNode(nodeId, listener),
    [nodeId],
  );
  return useSyncExternalStore(subscribe, () => select(currentKoubo(nodeId)));
}

export const wholeKoubo = (state: KouboState): KouboState => state;

/**
 * Changes the production by a function of the newest state, since a run may have written meanwhile. Answering nothing
 * changes nothing. False when the node is gone or read-only, which the user is told.
 */
export const patchKoubo = (nodeId: string, patchOf: (state: KouboState) => KouboPatch | undefined): boolean =>
  changeWorkbench(nodeId, data => {
    const state = readKoubo(data);
    const patch = patchOf(state);
    return patch && { ...kouboFields(changedKoubo(state, patch)) };
  });

export const patchMaterials = (nodeId: string, change: Partial<KouboMaterials>): boolean =>
  patchKoubo(nodeId, ({ materials }) => ({ materials: { ...materials, ...change } }));

/** Changes some parameters of one stage, and keeps its others. */
export const patchParams = <Name extends keyof KouboParams>(
  nodeId: string,
  name: Name,
  change: Partial<NonNullable<KouboParams[Name]>>,
): boolean =>
  patchKoubo(nodeId, ({ params }) => ({ params: { ...params, [name]: { ...params[name], ...change } } }));

export const patchFinal = (nodeId: string, change: Partial<KouboFinalParams>): boolean =>
  patchParams(nodeId, 'final', change);

export const runStage = (nodeId: string, stage: KouboStageName, request?: KouboScriptRequest): void =>
  sendWindowEvent('koubo-run-stage', { nodeId, stage, request });
