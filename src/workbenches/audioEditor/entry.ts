/*
 * Connects the audio editor to the workbench frame: a join dialog opened by a window event, and
 * node parts for trimming and changing speed. Starting the canvas begins the edit's subscriptions
 * and registers the parts, and the answer combines both ways to stop. The interface is imported
 * dynamically, while the edit's state is loaded with the entry, because it must hear events and
 * player reports before any panel is drawn.
 */
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { nodeToolPanel } from '@/canvas/nodes/tools/nodeTool';
import { together } from '@/common/together';
import { latePart } from '@/kit/late/latePart';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import { reportSound, startAudioEditing } from './edit/audioEdit';

const Panel = latePart<{ node: NodeView }>(async () => (await import('./edit/AudioEditBar')).AudioEditPanel);
const Overlay = latePart<{ node: NodeView }>(
  async () => (await import('./edit/TrimWindowOverlay')).NodeTrimWindow,
);

export const audioEditorEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'audio-concat-open',
      // A read-only canvas or a missing node id gives no request for the dialog.
      request: detail => (isCanvasReadonly() || !detail.nodeId ? undefined : detail),
      load: async () => (await import('./concat/AudioConcatHost')).AudioConcatHost,
      closesWith: 'node',
      holdsCanvas: true,
    }),
  ],
  // The key audioEdit and the subject "trim" must match what the edit passes to openNodeTool, or
  // its panel and trim window won't be found.
  startCanvas() {
    return together(
      startAudioEditing(),
      registerNodeParts({
        toolbarActions: { trim: {}, speed: {}, concat: {} },
        panels: { audioEdit: nodeToolPanel('audioEdit', Panel) },
        waveforms: { audioEdit: { Overlay, overlaySubjects: ['trim'], report: reportSound } },
      }),
    );
  },
};
