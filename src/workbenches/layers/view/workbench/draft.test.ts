import { node } from '@tests/builders/canvas';
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, test } from 'vitest';
import { installCanvas } from '@/canvas/model/openHistory';
import { drafts } from '@/kit/drafts';
import type { LayerStack } from '../../stack/records';
import { layersNodeData, patchLayer } from '../../stack/stack';
import { createLayerDraft } from './draft';

test('changes that a kill has interrupted are there again, unless the node has got other layers', () => {
  stubSettingsStore();
  const stackWith = (name: string) =>
    ({
      version: 1,
      source: {},
      layers: [{ id: 'a', name, visible: true }],
      status: 'ready',
    }) as unknown as LayerStack;
  const open = (name: string) => {
    installCanvas({ nodes: [node('n', { nodeKind: 'layers', ...layersNodeData(stackWith(name)) })] });
    return createLayerDraft('n');
  };
  open('sky').change(stack => patchLayer(stack, 'a', { visible: false }));
  drafts.storeNow();
  expect(open('sea').read()?.layers).toMatchObject([{ name: 'sea', visible: true }]);
  const again = open('sky');
  expect(again.read()?.layers).toMatchObject([{ name: 'sky', visible: false }]);
  again.drop();
  expect(open('sky').read()?.layers).toMatchObject([{ visible: true }]);
});
