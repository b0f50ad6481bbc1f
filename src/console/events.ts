/** Asks for the mode in which the user frames a region of a picture. */
export interface FocusEditorRequest {
  /** Who gets the region: the console, or the card of a node. */
  target: 'control' | 'workbench';
  workbenchNodeId?: string;
  /** Empty without a source. */
  sourceNodeId: string;
  sourceName?: string;
  sourceImageUrl: string;
  allReferenceImages: { nodeId: string; imageUrl: string; displayName: string }[];
  currentIndex: number;
}

export type PlazaTab = 'free' | 'fixed' | 'auction' | 'style';

/** A place in the creation plaza. */
export interface PlazaRequest {
  tab?: PlazaTab;
  /** Opens this work over the list. */
  work?: string;
  /** Opens the work that is up in this auction. */
  auction?: string;
}

declare module '@/common/windowEvents' {
  /** Requests to the console. */
  interface WindowEvents {
    /** A prompt card of the chat: its prompt replaces the console's, and runs. */
    orvex_chat_generate_node: { prompt: string };

    orvex_open_focus_editor: FocusEditorRequest;
    /** The user has pressed something of a node's card. Heard outside the studio. */
    orvex_workbench_interact: undefined;

    /** The user's favourites of the plaza have changed, or the plaza has come or gone. */
    orvex_plaza_favorites_changed: undefined;
    /** Opens the creation plaza; without a request, where it stood last. */
    orvex_open_prompt_plaza: PlazaRequest | undefined;
  }
}
