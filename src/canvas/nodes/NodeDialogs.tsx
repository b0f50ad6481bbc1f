import { type ReactNode, useEffect } from 'react';
import { create } from 'zustand';

type DrawDialog = (close: () => void) => ReactNode;

const useNodeDialog = create<{ draw?: DrawDialog }>(() => ({}));

const close = () => useNodeDialog.setState({ draw: undefined });

/**
 * Opens a dialog about a node. It stands outside the node, which would take its clicks and keys for its own, and which
 * is unmounted when it leaves the screen.
 */
export const openNodeDialog = (draw: DrawDialog) => useNodeDialog.setState({ draw });

export function NodeDialogs() {
  useEffect(() => close, []);
  return useNodeDialog(({ draw }) => draw)?.(close);
}
