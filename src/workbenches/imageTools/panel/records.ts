/** The props of a tool under a picture. */
export interface ToolProps {
  nodeId: string;
  /** The address of the stored original. */
  image: string;
  /** A copy with an edge of at most 1024 pixels, when it is ready. */
  preview: string | undefined;
}
