import { connect, group, node } from '@tests/builders/canvas';
import { openCanvas } from '@tests/builders/openCanvas';
import { describe, expect, it, vi } from 'vitest';
import { addLogSink } from '@/common/log';
import { withData } from '../nodeData';
import { createCanvasHistory } from './canvasHistory';

const picture = (letter: string) => `data:image/png;base64,${letter.repeat(9000)}`;

const idsOf = (canvas: ReturnType<typeof openCanvas>) => canvas.document.nodes.map(({ id }) => id);

describe('the history', () => {
  it('records a state once, and nothing can be redone after a record', () => {
    const canvas = openCanvas([node('a')]);
    canvas.edit('a', { name: 'x' });
    canvas.undo();
    expect(canvas.history.canRedo).toBe(true);
    canvas.history.recordHistory();
    canvas.history.recordHistory();
    expect(canvas.history.history).toHaveLength(1);
    expect(canvas.history.canRedo).toBe(false);
  });

  it('leaves what lies below its floor alone', () => {
    const canvas = openCanvas([node('a')]);
    canvas.edit('a', { name: 'kept' });
    canvas.history.setUndoFloor(5);
    canvas.edit('a', { name: 'taken back' });
    canvas.undo();
    canvas.undo();
    expect(canvas.find('a').data.name).toBe('kept');
    expect(canvas.history.undoFloor).toBe(1);
  });

  it('brings deleted nodes and their connections back, a group before its members', () => {
    const canvas = openCanvas(
      [group('frame'), node('inside', {}, { parentId: 'frame' }), node('out'), node('last')],
      [connect('out', 'last')],
    );
    canvas.remove(['frame', 'out']);
    expect(canvas.find('inside').parentId).toBeNull();
    canvas.undo();
    expect(idsOf(canvas)).toEqual(['frame', 'inside', 'last', 'out']);
    expect(canvas.find('inside').parentId).toBe('frame');
    expect(canvas.document.connections).toHaveLength(1);
    canvas.redo();
    expect(idsOf(canvas)).toEqual(['inside', 'last']);
    expect(canvas.document.connections).toEqual([]);
  });

  it('brings references back in their order, so that a first frame stays the first', () => {
    const ids = ['first', 'middle', 'last'];
    const canvas = openCanvas(
      [...ids, 'film'].map(id => node(id)),
      ids.map(id => connect(id, 'film')),
    );
    const references = () => canvas.document.connections.map(({ source }) => source);
    canvas.remove(['first']);
    canvas.disconnect('c-middle-film');
    canvas.undo();
    expect(references()).toEqual(['middle', 'last']);
    canvas.undo();
    expect(references()).toEqual(ids);
    canvas.redo();
    canvas.redo();
    expect(references()).toEqual(['last']);
    canvas.undo();
    canvas.undo();
    expect(references()).toEqual(ids);
  });

  it('takes a created node away and brings it back under its id', () => {
    const canvas = openCanvas();
    const id = canvas.place({ prompt: 'a cat' });
    canvas.undo();
    expect(canvas.document.nodes).toEqual([]);
    canvas.redo();
    expect(canvas.find(id).data.prompt).toBe('a cat');
  });

  it('keeps embedded pictures out of its entries and loses none', () => {
    const canvas = openCanvas([node('a', { image: picture('A') })]);
    canvas.edit('a', { image: picture('B') });
    expect(JSON.stringify(canvas.history.history)).not.toContain('AAAA');
    canvas.remove(['a']);
    canvas.undo();
    expect(canvas.find('a').data.image).toBe(picture('B'));
    canvas.undo();
    expect(canvas.find('a').data.image).toBe(picture('A'));
    canvas.redo();
    expect(canvas.find('a').data.image).toBe(picture('B'));
  });

  it('keeps the result of a run that ended after the record', () => {
    const canvas = openCanvas([node('run', { status: 'loading', progress: 10 }), node('other')]);
    canvas.edit('run', { name: 'renamed' });
    canvas.document.setNodes(nodes =>
      nodes.map(item =>
        item.id === 'run' ? node('run', { name: 'renamed', status: 'success', image: 'asset://made' }) : item,
      ),
    );
    canvas.undo();
    expect(canvas.find('run').data).toEqual({ mode: 'IMAGE', status: 'success', image: 'asset://made' });
  });

  it('keeps a result that came before its node left the canvas by undo or redo', () => {
    const canvas = openCanvas();
    const run = canvas.place({ status: 'loading' });
    const finish = (image: string) =>
      canvas.document.setNodes(nodes => nodes.map(item => withData(item, { status: 'success', image })));
    finish('asset://first');
    canvas.undo();
    canvas.redo();
    expect(canvas.find(run).data.image).toBe('asset://first');

    canvas.remove([run]);
    canvas.undo();
    finish('asset://second');
    canvas.redo();
    canvas.undo();
    expect(canvas.find(run).data.image).toBe('asset://second');
  });

  it('takes away what came later with the node that it belongs to, and with no other step', () => {
    const canvas = openCanvas([node('film')]);
    const text = canvas.place();
    canvas.edit('film', { name: 'x' });
    canvas.edit('film', { name: 'y' });
    canvas.undo();
    const added = { nodes: [node('frame')], connections: [connect('film', 'frame')] };
    canvas.document.change({ nodes: nodes => [...nodes, ...added.nodes], connections: added.connections });
    canvas.history.joinCreation(text, added);
    const all = ['film', text, 'frame'];
    canvas.redo();
    expect(idsOf(canvas)).toEqual(all);
    canvas.undo();
    canvas.undo();
    expect([canvas.find('film').data.name, idsOf(canvas)]).toEqual([undefined, all]);
    canvas.undo();
    expect([idsOf(canvas), canvas.document.connections]).toEqual([['film'], []]);
    canvas.redo();
    expect([idsOf(canvas), canvas.document.connections]).toEqual([all, added.connections]);
  });

  it('refuses to record a canvas that is too large, warns once, and still undoes it', () => {
    const canvas = openCanvas([node('a', { workflow: 'x'.repeat(5000) })]);
    const history = createCanvasHistory({ document: canvas.document, sizeLimit: 2000 });
    const warnings = vi.fn();
    const stop = addLogSink(warnings);
    vi.spyOn(console, 'warn').mockReturnValue();
    history.recordNodeMutationHistory({
      beforeNodes: [],
      afterNodes: [...canvas.document.nodes],
      beforeConnections: [],
      afterConnections: [],
    });
    for (let attempt = 0; attempt < 10; attempt++) history.recordHistory();
    stop();
    expect(warnings.mock.calls.map(([, , message]) => message)).toEqual([
      '历史数据过大(0.01 MB)，已跳过本次记录',
    ]);
    expect(history.history).toHaveLength(1);
    history.handleUndo();
    history.handleRedo();
    expect(idsOf(canvas)).toEqual(['a']);
  });
});
