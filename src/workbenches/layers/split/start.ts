/*
 * Turns window events into layer work and hands the node toolbar its split menu. Split, resplit
 * and edit requests pass through `hear`, which parses the detail before the matching module is
 * imported; an export detail goes straight to its module. Errors from these runs end in `tell` as
 * a toast. The function returned by `startLayerSplits` undoes both registrations together.
 */
import { asStarted } from '@/canvas/model/commands/unasked';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { together } from '@/common/together';
import { onWindowEvents } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { humanizeErrorText } from '@/models/errors/errorText';
import '../events';
import { parseLayerEditRequest, parseLayerResplitRequest, parseLayerSplitRequest } from '../requests';
import { LayerSplitMenu } from './LayerSplitMenu';

const tell = (error: unknown) => toast.error(humanizeErrorText(error));

/** Listens to a window event and ignores malformed requests. The code for the work is loaded with the first one. */
function hear<Request>(
  parse: (detail: unknown) => Request | undefined,
  run: (request: Request) => Promise<unknown>,
) {
  return (detail: unknown) => {
    const request = parse(detail);
    if (request) void run(request).catch(tell);
    // Answered before `run` has finished, so true means only that the detail could be parsed, not
    // that the work succeeded.
    return request !== undefined;
  };
}

/** Starts the service that splits pictures and edits layers at the request of window events. */
export function startLayerSplits(): () => void {
  return together(
    onWindowEvents({
      orvex_layer_split_request: hear(parseLayerSplitRequest, async request => {
        // Must be taken before the import is awaited: it keeps how the event was sent, and by the
        // time the module has loaded that moment is over.
        const add = asStarted();
        return (await import('./startSplit')).startLayerSplit(request, add);
      }),
      orvex_layer_resplit_request: hear(parseLayerResplitRequest, async request =>
        (await import('./startSplit')).resplitLayers(request),
      ),
      orvex_layer_edit_request: hear(parseLayerEditRequest, async request =>
        (await import('../edits/startEdit')).startLayerEdit(request),
      ),
      orvex_layer_export_request: request =>
        void import('./exportLayer')
          .then(({ exportLayerToCanvas }) => exportLayerToCanvas(request))
          .catch(tell),
    }),
    registerNodeParts({ toolbarActions: { layers: { Menu: LayerSplitMenu } } }),
  );
}
