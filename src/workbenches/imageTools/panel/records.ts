/** What a tool under a picture is given. */
export interface ToolProps {
  nodeId: string;
  /** The stored original. */
  image: string;
  /** A copy of at most 1024 pixels, once it is made. */
  preview: string | undefined;
}
