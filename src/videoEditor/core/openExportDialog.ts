/** The host may ask for an export while the project is still loading. */
export function openExportDialogIfReady({
  hasProject,
  open,
  notify,
}: {
  hasProject: () => boolean;
  open: () => void;
  notify: (message: string) => void;
}): boolean {
  if (!hasProject()) {
    notify('工程还没准备好，暂时无法导出');
    return false;
  }
  open();
  return true;
}
