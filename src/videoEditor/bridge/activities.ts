/** Long work that would be lost with the page, and what the user reads who wants to close it meanwhile. */
const refusals = {
  export: '正在导出，请等待完成或取消导出后再关闭',
  draft: '正在导出剪映草稿，请等待完成后再关闭',
  transcription: '正在识别字幕，请等待完成后再关闭',
  reversal: '正在制作倒放，请等待完成或取消后再关闭',
  canvasImport: '正在导入画布上的素材，请等待完成后再关闭',
};

export type EditorActivity = keyof typeof refusals;

const running = new Set<{ activity: EditorActivity }>();

/** The page refuses to close until the work has ended, however it ends. */
export async function duringActivity<Result>(
  activity: EditorActivity,
  work: () => Promise<Result>,
): Promise<Result> {
  const run = { activity };
  running.add(run);
  try {
    return await work();
  } finally {
    running.delete(run);
  }
}

/** Tells the user why the page must stay open; nothing when it may close. */
export function reasonToStayOpen(): string | undefined {
  const [run] = running;
  return run && refusals[run.activity];
}
