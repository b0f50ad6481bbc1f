import { connect, group, node } from '@tests/builders/canvas';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { createDocumentStore } from '../documentStore';
import { withData } from '../nodeData';
import type { CanvasNode, CanvasNodeData } from '../records';
import { selectExactly } from '../selection';
import type { LayerHistory } from './layerSteps';
import { createUndoRouter } from './undoRouter';

beforeEach(() => vi.stubGlobal('window', new EventTarget()));
afterEach(() => vi.unstubAllGlobals());

function open({ isReadonly = false } = {}) {
  const document = createDocumentStore({
    nodes: [node('a'), node('layers', { layerStack: { layers: [1] } })],
  });
  const router = createUndoRouter({ document, isReadonly: () => isReadonly });
  const layerHistory: LayerHistory = {
    canStep: vi.fn(() => true),
    step: vi.fn(() => ({ layers: ['earlier'] })),
    nodeDataOf: () => ({ layerCount: 1 }),
  };
  router.connect({ layerHistory });
  const consoleUndo = vi.fn();
  onWindowEvent('orvex_control_history_undo', consoleUndo);
  const rename = (name: string) => {
    router.recordCanvasHistory();
    document.setNodes([node('a', { name }), ...document.nodes.slice(1)]);
  };
  return { document, router, consoleUndo, layerHistory, rename };
}

describe('one undo for the user', () => {
  it('goes where the last change was, and to the other when there is nothing left', () => {
    const { document, router, consoleUndo, rename } = open();
    rename('one');
    rename('two');
    sendWindowEvent('orvex_control_history_state', { canUndo: true, canRedo: false });
    sendWindowEvent('orvex_control_history_activity', { action: 'clear' });
    router.handleUndo();
    expect(document.node('a')?.data.name).toBe('one');

    sendWindowEvent('orvex_control_history_activity', { action: 'record' });
    router.handleUndo();
    expect(consoleUndo).toHaveBeenCalledTimes(1);

    sendWindowEvent('orvex_control_history_state', { canUndo: false, canRedo: false });
    router.handleUndo();
    expect(document.node('a')?.data.name).toBeUndefined();
  });

  it('takes the latest step of all, wherever that was, and redoes them in their order', () => {
    const { document, router, consoleUndo, layerHistory, rename } = open();
    const layerSteps = () => vi.mocked(layerHistory.step).mock.calls.map(([, direction]) => direction);
    rename('one');
    sendWindowEvent('orvex_control_history_state', { canUndo: true, canRedo: true });
    sendWindowEvent('orvex_control_history_activity', { action: 'record' });
    sendWindowEvent('orvex_layer_history_focus', { nodeId: 'layers' });
    rename('two');
    router.handleUndo();
    expect([document.node('a')?.data.name, layerSteps()]).toEqual(['one', []]);
    router.handleUndo();
    expect([document.node('a')?.data.name, layerSteps()]).toEqual(['one', ['undo']]);
    router.handleUndo();
    expect([document.node('a')?.data.name, consoleUndo.mock.calls.length]).toEqual(['one', 1]);
    router.handleUndo();
    expect(document.node('a')?.data.name).toBeUndefined();
    router.handleRedo();
    router.handleRedo();
    router.handleRedo();
    expect([document.node('a')?.data.name, layerSteps()]).toEqual(['one', ['undo', 'redo']]);
    router.handleRedo();
    expect(document.node('a')?.data.name).toBe('two');
  });

  it('goes to the latest words after an import that has failed, whatever was done since', () => {
    const { document, router, consoleUndo, rename } = open();
    rename('one');
    sendWindowEvent('orvex_control_history_state', { canUndo: true, canRedo: false });
    sendWindowEvent('orvex_control_history_activity', { action: 'record' });
    const lists = { beforeNodes: [], beforeConnections: [], afterConnections: [] };
    router.recordCanvasNodeMutationHistory({ ...lists, afterNodes: [node('import')] });
    rename('two');
    router.forgetNode('import');
    for (const [name, typed] of [
      ['one', 0],
      ['one', 1],
      [undefined, 1],
    ]) {
      router.handleUndo();
      expect([document.node('a')?.data.name, consoleUndo.mock.calls.length]).toEqual([name, typed]);
    }
  });

  it('selects what it brings back alone, and else leaves the selection as it is', () => {
    const { document, router, rename } = open();
    const select = (...ids: string[]) =>
      document.change({ nodes: nodes => selectExactly(nodes, ids), selectedNodeIds: ids });
    select('a');
    rename('one');
    select('layers');
    router.handleUndo();
    expect(document.selectedNodeIds).toEqual(['a']);
    rename('two');
    document.setNodes(nodes => selectExactly(nodes, ['a', 'layers']));
    document.setSelectedNodeIds(['a', 'layers']);
    router.handleUndo();
    expect(document.selectedNodeIds).toEqual(['a', 'layers']);
    expect(document.nodes.map(({ selected }) => selected)).toEqual([true, true]);
  });

  it('brings back the selection that a step has replaced, in its order', () => {
    const { document, router } = open();
    const select = (...ids: string[]) =>
      document.change({ nodes: nodes => selectExactly(nodes, ids), selectedNodeIds: ids });
    select('layers', 'a');
    const [nodes, nothing] = [document.nodes, { beforeConnections: [], afterConnections: [] }];
    router.recordCanvasNodeMutationHistory({ beforeNodes: [], afterNodes: [node('pasted')], ...nothing });
    document.setNodes([...nodes, node('pasted')]);
    select('pasted');
    router.handleUndo();
    expect(document.selectedNodeIds).toEqual(['layers', 'a']);
    router.recordCanvasDeleteHistory({
      deletedNodes: document.nodes,
      deletedConnections: [],
      affectedNodes: [],
    });
    document.change({ nodes: [], selectedNodeIds: [] });
    router.handleUndo();
    expect(document.selectedNodeIds).toEqual(['layers', 'a']);
  });

  it.each<CanvasNodeData>([
    { status: 'success', video: 'film.mp4' },
    { status: 'idle', layerStack: { layers: [1] }, layerCount: 1 },
  ])('offers a result that it has taken away, and brings it back after other steps too: %o', result => {
    const { document, router, rename } = open();
    const heard = vi.fn();
    onWindowEvent('global-toast', heard);
    const frame = group('frame', { at: [5000, 5000] });
    const film = node(
      'film',
      { status: 'loading', loadingStartedAt: 1 },
      { at: [50, 100], parentId: 'frame' },
    );
    document.setNodes(nodes => [...nodes, frame]);
    const change = { beforeNodes: [], afterNodes: [film], beforeConnections: [] };
    const lines = [connect('a', 'film'), connect('layers', 'film')];
    router.recordCanvasNodeMutationHistory({ ...change, afterConnections: lines });
    const made = withData(film, result);
    document.change({ nodes: [...document.nodes, made], connections: lines });
    router.handleUndo();
    rename('one');
    document.setNodes(nodes => nodes.filter(({ id }) => !['layers', 'frame'].includes(id)));
    expect(heard).toHaveBeenCalledOnce();
    heard.mock.calls[0]?.[0].wayOut.go();
    expect([document.node('film')?.data, document.connections]).toEqual([made.data, lines.slice(0, 1)]);
    expect(document.node('film')?.position).toEqual({ x: 5050, y: 5100 });
    router.handleUndo();
    expect([document.node('film'), document.connections]).toEqual([undefined, []]);
    expect(document.node('a')?.data.name).toBe('one');
  });

  it('offers nothing that the toolbox still has, but what was made since in its copy', () => {
    const { document, router } = open();
    const heard = vi.fn();
    onWindowEvent('global-toast', heard);
    const frame = withData(group('frame'), { toolboxId: 'box' });
    const poster = { status: 'success', loadingStartedAt: 1, image: 'cat.png' } as const;
    const place = (...made: CanvasNode[]) => {
      const afterNodes = [frame, node('poster', poster, { parentId: 'frame' })];
      const nothing = { beforeNodes: [], beforeConnections: [], afterConnections: [] };
      router.recordCanvasNodeMutationHistory({ ...nothing, afterNodes });
      document.setNodes(nodes => [...nodes, ...(made.length > 0 ? made : afterNodes)]);
      router.handleUndo();
    };
    place();
    expect([document.nodeIds, heard.mock.calls]).toEqual([['a', 'layers'], []]);
    place(frame, node('poster', { ...poster, loadingStartedAt: 2 }, { parentId: 'frame' }));
    expect(heard).toHaveBeenCalledOnce();
  });

  it('brings a result back into its node, which is still there, once', () => {
    const { document, router } = open();
    const heard = vi.fn();
    onWindowEvent('global-toast', heard);
    const line = connect('layers', 'a');
    const [before, nothing] = [document.node('a') as CanvasNode, { beforeConnections: [], afterNodes: [] }];
    router.recordCanvasNodeMutationHistory({ ...nothing, beforeNodes: [], afterConnections: [line] });
    document.change({ connections: [line] });
    const made = withData(before, { status: 'success', loadingStartedAt: 1, image: 'cat.png' });
    const run = { ...nothing, beforeNodes: [before], afterNodes: [made], afterConnections: [] };
    router.recordCanvasNodeMutationHistory(run);
    document.setNodes(nodes => nodes.map(item => (item === before ? made : item)));
    router.handleUndo();
    router.handleUndo();
    const restore = (status: CanvasNodeData['status']) => {
      const now = withData(before, { status, loadingStartedAt: 2 });
      document.setNodes(nodes => nodes.map(item => (item.id === 'a' ? now : item)));
      heard.mock.lastCall?.[0].wayOut.go();
    };
    restore('loading');
    expect([document.node('a')?.data.status, heard.mock.calls.length]).toEqual(['loading', 2]);
    restore('idle');
    expect([document.nodeIds, document.connections]).toEqual([['a', 'layers'], [line]]);
    expect(document.node('a')?.data.image).toBe('cat.png');
    router.handleUndo();
    expect([document.nodeIds, document.node('a')?.data.image]).toEqual([['a', 'layers'], undefined]);
  });

  it('says once that an order stays, before it takes an older step, on the canvas or in the console', () => {
    const { document, router, consoleUndo, rename } = open();
    const heard = vi.fn();
    onWindowEvent('global-toast', heard);
    const seen = () => [
      document.node('a')?.data.name,
      consoleUndo.mock.calls.length,
      heard.mock.calls.length,
    ];
    const undo = () => {
      router.handleUndo();
      return seen();
    };
    rename('one');
    sendWindowEvent('orvex_control_history_state', { canUndo: true, canRedo: false });
    sendWindowEvent('orvex_control_history_activity', { action: 'record' });
    const film = node('film', { status: 'loading', loadingStartedAt: 1 });
    const nothing = { beforeNodes: [], beforeConnections: [], afterConnections: [] };
    router.recordCanvasNodeMutationHistory({ ...nothing, afterNodes: [film] });
    document.setNodes(nodes => [...nodes, film]);
    rename('two');
    expect([undo(), undo(), undo()]).toEqual([
      ['one', 0, 0],
      ['one', 0, 1],
      ['one', 1, 1],
    ]);
    sendWindowEvent('orvex_control_history_state', { canUndo: false, canRedo: false });
    expect(undo()).toEqual([undefined, 1, 1]);
    expect(undo()).toEqual([undefined, 1, 2]);
    expect(document.node('film')).toBe(film);
  });

  it('tells what can be done in either place, once for each change', () => {
    const { router, rename } = open();
    const heard = vi.fn();
    onWindowEvent('orvex_undo_state', heard);
    rename('one');
    rename('two');
    sendWindowEvent('orvex_control_history_state', { canUndo: true, canRedo: true });
    expect(heard.mock.calls).toEqual([
      [{ canUndo: true, canRedo: false }],
      [{ canUndo: true, canRedo: true }],
    ]);
    expect(router.availability).toEqual({ canUndo: true, canRedo: true });
  });

  it('takes the steps of a tool while that is open, and none of the canvas under it', () => {
    const { document, router, rename } = open();
    rename('one');
    const step = vi.fn();
    const close = router.lendTo({ canUndo: false, canRedo: true, step });
    expect(router.availability).toEqual({ canUndo: false, canRedo: true });
    router.handleUndo();
    expect([step.mock.calls, document.node('a')?.data.name]).toEqual([[['undo']], 'one']);
    close();
    expect(router.availability).toEqual({ canUndo: true, canRedo: false });
    router.handleUndo();
    expect(document.node('a')?.data.name).toBeUndefined();
  });

  it('does nothing while the project is read-only', () => {
    const { document, router, rename } = open({ isReadonly: true });
    rename('one');
    router.handleUndo();
    expect(document.node('a')?.data.name).toBe('one');
  });
});

describe('undo in a layers node', () => {
  it('steps its layers', () => {
    const { document, router } = open();
    sendWindowEvent('orvex_layer_history_focus', { nodeId: 'layers' });
    router.handleUndo();
    expect(document.node('layers')?.data).toMatchObject({
      layerStack: { layers: ['earlier'] },
      layerCount: 1,
    });
  });

  it('is left to the node when that is on screen', () => {
    const { router, layerHistory } = open();
    sendWindowEvent('orvex_layer_history_focus', { nodeId: 'layers' });
    onWindowEvent('orvex_layer_history', ({ nodeId }) => nodeId === 'layers');
    router.handleUndo();
    expect(layerHistory.step).not.toHaveBeenCalled();
  });

  it('waits while a model is at work on the layer, and takes no other step in its place', () => {
    const { document, router, rename, layerHistory } = open();
    rename('one');
    sendWindowEvent('orvex_layer_history_focus', { nodeId: 'layers' });
    vi.mocked(layerHistory.step).mockReturnValueOnce(undefined);
    router.handleUndo();
    router.handleUndo();
    expect(document.node('layers')?.data.layerStack).toEqual({ layers: ['earlier'] });
    expect(document.node('a')?.data.name).toBe('one');
  });

  it('falls to the canvas when the node is gone or being split', () => {
    const { document, router, rename } = open();
    rename('one');
    sendWindowEvent('orvex_layer_history_focus', { nodeId: 'layers' });
    document.setNodes(nodes => [
      ...nodes.slice(0, 1),
      node('layers', { layerStack: { status: 'splitting' } }),
    ]);
    router.handleUndo();
    expect(document.node('a')?.data.name).toBeUndefined();
  });
});
