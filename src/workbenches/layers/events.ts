import type { LayerEditRequest, LayerResplitRequest } from './requests';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Splits a layers node anew, or one more layer out of it. */
    orvex_layer_resplit_request: LayerResplitRequest;
    /** Has a model repaint one layer, or write other words in it. */
    orvex_layer_edit_request: LayerEditRequest;
    /** Puts one layer beside its node, as a picture. */
    orvex_layer_export_request: { nodeId: string; layerId: string };
    /** A layers node has become the one that is selected. */
    orvex_show_layer_panel: { nodeId: string };
    orvex_open_layer_workbench: { nodeId: string };
  }
}
