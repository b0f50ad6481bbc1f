declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Recipes were added, changed or removed. */
    orvex_asset_recipes_changed: undefined;
    /** The picture that the user picked in the library for an item of an element edit. */
    orvex_element_edit_reference: { nodeId: string; itemId: string; image: string };
  }
}
