/*
 * Checks how media are traced from a node's record into the ledger and on to the report. The first
 * two groups call the record and ledger functions directly on built nodes, and feed the ledger of
 * one pass into the next to see what a later pass changes. The last group runs the whole tracking
 * over a document store with fake timers and a mocked send, so its results depend on how far the
 * clock is moved.
 */
import { node } from '@tests/builders/canvas';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createDocumentStore } from '../documentStore';
import { setProjectReadonly } from '../readonlyState';
import { countLiveEntries, formatOriginalityPct, ledgerPctBp, reconcileOriginalityLedger } from './ledger';
import {
  makeOriginality,
  originalityAfterPersist,
  originalityForAddedImage,
  originalityFromSource,
  resolveNodeOriginality,
  tagOriginalityChannel,
} from './nodeOriginality';
import type { OriginalityLedger } from './records';
import { startOriginalityTracking } from './tracking';

/**
 * Holds no record, so its origin is guessed from apiModel: generated, under the key "n:" and its
 * id.
 */
const generated = (id: string) => node(id, { image: `asset://${id}`, apiModel: 'parlo-x' });
/**
 * The tag is made without a node id and stores the bare key "n:", which is completed with the
 * node's id when the record is resolved.
 */
const uploaded = (id: string) => node(id, tagOriginalityChannel('upload', { image: `asset://${id}` }));

/**
 * Without a ledger a new one is made and marked as backfilled at the given time. The system id is
 * set, so makeId isn't needed.
 */
function reconcile(nodes: ReturnType<typeof node>[], ledger: OriginalityLedger | null = null, now = 1) {
  return reconcileOriginalityLedger({ systemId: 'sys', ledger, nodes, makeId: () => 'made', now });
}

describe('where a medium came from', () => {
  it.each([
    ['a library item', { apiModel: 'Asset' }, 'external', 'asset-library'],
    ['a work of the plaza', { fromTemplate: true }, 'external', 'plaza'],
    ['a run', { modelName: 'Some Model' }, 'generated', 'generate'],
    ['anything else', {}, 'external', 'upload'],
  ])('is guessed for old nodes: %s', (_, data, origin, channel) => {
    expect(resolveNodeOriginality(node('n', { image: 'x', ...data }))).toEqual({
      origin,
      channel,
      kind: 'image',
      ledgerKey: 'n:n',
    });
  });

  it('is recorded with the node, so that copies of it count once', () => {
    const source = uploaded('a');
    const originality = originalityAfterPersist('a', source.data);
    expect(originality).toMatchObject({ channel: 'upload', ledgerKey: 'n:a' });
    const kept = { ...source.data, originality };
    // The stored record resolves to the very same object, which is how the function knows that
    // nothing is left to store.
    expect(originalityAfterPersist('a', kept)).toBeNull();
    const { ledger } = reconcile(['a', 'copy', 'copy2'].map(id => node(id, kept)));
    expect(Object.keys(ledger.entries)).toEqual(['n:a']);
  });

  it('is nowhere without a medium', () => {
    expect(resolveNodeOriginality(node('n', { images: ['', ''] }))).toBeNull();
    expect(makeOriginality('external', 'plaza', { prompt: 'text' })).toBeNull();
  });

  it('is its own for what a copy makes by itself', () => {
    const source = generated('a');
    const copied = { ...source.data, originality: resolveNodeOriginality(source) };
    // The copied record has the key n:a, which doesn't start with n:copy, so the copy gets a key
    // of its own. For node a it does, and the key is kept.
    expect(originalityForAddedImage(copied, 'copy', 77)?.ledgerKey).toBe('n:copy');
    expect(originalityForAddedImage(copied, 'a', 77)?.ledgerKey).toBe('n:a');
  });

  it('stays in the ledger when a run puts something new into the node', () => {
    const before = uploaded('a');
    const { ledger } = reconcile([before]);
    // The node held an upload, so the run counts under n:a:77 beside n:a. One generated of two
    // makes 1 * 10000 / 2 = 5000.
    const originality = originalityForAddedImage(before.data, 'a', 77);
    const after = node('a', { image: 'asset://new', originality });
    expect(ledgerPctBp(reconcile([after], ledger).ledger)).toBe(5000);
  });
});

describe('the ledger', () => {
  it('counts the generated share; local edits count on neither side', () => {
    const made = generated('a');
    const slice = node('slice', {
      image: 'x',
      originality: originalityFromSource(made, { image: 'x' }, 'slice'),
    });
    const { ledger, changed } = reconcile([made, uploaded('b'), uploaded('c'), slice]);
    expect(changed).toBe(true);
    expect(ledger).toMatchObject({ systemId: 'sys', backfilledAt: 1 });
    // One generated against two uploads: 10000 / 3 rounds to 3333. Were the slice counted, it
    // would be 5000 or 2500.
    expect(formatOriginalityPct(ledgerPctBp(ledger) ?? 0)).toBe('33.33%');
    // The uploads b and c have lost their nodes. The slice has too, but derived entries are
    // skipped.
    expect(countLiveEntries([made], ledger)).toEqual({ liveCounted: 1, deleted: 2 });
  });

  it('grows only, and is the same object without news', () => {
    const { ledger } = reconcile([generated('a'), generated('b')]);
    expect(reconcile([generated('a')], ledger)).toEqual({ ledger, changed: false });
    expect(reconcile([generated('a')], ledger).ledger).toBe(ledger);
    expect(reconcile([node('failed', { image: 'x', status: 'error' })], ledger).ledger).toBe(ledger);
  });

  it('takes over a corrected origin, but settles when copies disagree', () => {
    const { ledger } = reconcile([generated('a')]);
    const record = { origin: 'external', kind: 'image', channel: 'upload', ledgerKey: 'n:a' } as const;
    const corrected = node('a', { image: 'x', originality: record });
    const brought = node('b', { image: 'x', originality: { ...record, channel: 'cross-project' } });
    // Both nodes share n:a, and the first speaks for it. The entry takes over its origin and
    // channel but keeps the time 1, though this pass runs at 2.
    const once = reconcile([corrected, brought], ledger, 2);
    expect(once.ledger.entries['n:a']).toEqual({
      origin: 'external',
      kind: 'image',
      channel: 'upload',
      at: 1,
    });
    // Were the second copy heard too, its cross-project channel would differ from the stored
    // upload and every pass would find a change.
    expect(reconcile([corrected, brought], once.ledger).changed).toBe(false);
  });

  it('shows no share before the first medium', () => {
    expect(ledgerPctBp(reconcile([]).ledger)).toBeUndefined();
    expect(ledgerPctBp(null)).toBeUndefined();
  });
});

describe('the report', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  function open() {
    const document = createDocumentStore({ nodes: [generated('a')] });
    const project = { id: 'p1', name: '短片', systemId: 'sys', lastModified: 3 };
    const send = vi.fn(async () => {});
    let current = project;
    startOriginalityTracking({ document, currentProject: () => current, send });
    return { document, send, openAnother: () => (current = { ...project, id: 'p2', systemId: 'other' }) };
  }

  it('follows five seconds after the last change', () => {
    const { document, send } = open();
    vi.advanceTimersByTime(4000);
    // The first pass at 0 set the report for 5000. This node adds an entry at 4000 and moves it to
    // 9000: nothing at 8999, one send at 9000.
    document.setNodes(nodes => [...nodes, uploaded('b')]);
    vi.advanceTimersByTime(4999);
    expect(send).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1);
    expect(send).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ systemId: 'sys', name: '短片', backfilled: true, liveNodeCount: 2 }),
    );
  });

  it('stays out while the canvas is read-only: another window writes this ledger', () => {
    vi.stubGlobal('document', { body: { dataset: {} } });
    setProjectReadonly(true);
    const { document, send } = open();
    // Covers the pass that closes the half-second window as well as a report's five seconds. The
    // flag is lifted only afterwards.
    vi.advanceTimersByTime(20_000);
    setProjectReadonly(false);
    vi.unstubAllGlobals();
    expect([document.originality, send.mock.calls]).toEqual([null, []]);
  });

  it('is dropped when another project has opened', () => {
    const { document, send, openAnother } = open();
    openAnother();
    // The waiting report expects sys but finds the ledger of other, so none is built.
    document.change({ nodes: [], originality: { version: 1, systemId: 'other', entries: {} } });
    vi.advanceTimersByTime(20_000);
    expect(send).not.toHaveBeenCalled();
  });
});
