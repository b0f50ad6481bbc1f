declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Sent whenever a task from `orvex_submit_video_tools_task` ends, also when it was refused. */
    orvex_video_tools_settled: {
      sourceNodeId: string;
      taskType: 'VIDEO_UPSCALE' | 'VIDEO_FPS';
      status: 'success' | 'error';
      errorMessage?: string;
    };
  }
}
