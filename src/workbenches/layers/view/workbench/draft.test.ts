import { node } from '@tests/builders/canvas';
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, test, vi } from 'vitest';
import { installCanvas } from '@/canvas/model/openHistory';
import { toast } from '@/kit/dialogs/toast';
import { drafts } from '@/kit/drafts';
import type { LayerStack } from '../../stack/records';
import { insertLayerAfter, layersNodeData, patchLayer, removeLayer } from '../../stack/stack';
import { createLayerDraft } from './draft';

test('changes that a kill has interrupted are there again, as far as their layers are', async () => {
  stubSettingsStore();
  const warn = vi.spyOn(toast, 'warning');
  const layer = (id: string, fields = {}) => ({ id, name: id, visible: true, ...fields });
  const open = (...layers: object[]) => {
    const stack = { version: 1, source: {}, layers, status: 'ready' } as unknown as LayerStack;
    installCanvas({ nodes: [node('n', { nodeKind: 'layers', ...layersNodeData(stack) })] });
    return createLayerDraft('n');
  };
  const given = [layer('ground'), layer('sky', { opacity: 0.5 }), layer('sea'), layer('sun')];
  const edit = open(...given);
  edit.change(stack => removeLayer(stack, 'sea'));
  edit.change(stack => patchLayer(stack, 'sky', { visible: false, opacity: undefined }));
  edit.change(stack => insertLayerAfter(stack, 'ground', layer('sign') as never));
  edit.change(stack => patchLayer(stack, 'sun', { x: 0.5 }));
  drafts.storeNow();
  const edited = [layer('ground'), layer('sign'), layer('sky', { visible: false }), layer('sun', { x: 0.5 })];
  expect(open(...given).read()?.layers).toEqual(edited);
  await Promise.resolve();
  expect(warn).not.toHaveBeenCalled();

  const split = [layer('ground'), layer('sky', { name: 'dusk' }), layer('sea'), layer('moon')];
  const again = open(...split);
  const dusk = layer('sky', { name: 'dusk', visible: false });
  expect(again.read()?.layers).toEqual([layer('ground'), layer('sign'), dusk, layer('moon')]);
  await Promise.resolve();
  expect(warn).toHaveBeenCalledOnce();
  again.drop();
  expect(open(...given).read()?.layers).toEqual(given);
});
