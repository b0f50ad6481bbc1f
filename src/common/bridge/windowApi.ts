import type { LogLevel } from '../log';
import type { HostResult } from '../results';

/** In the units of `screenX` and `outerWidth`. */
export interface FrameBounds {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
}

declare module './api' {
  interface HostApi {
    /** The host asks whether the window may close: show the confirmation, then confirm or cancel. */
    onShowCloseConfirm(listener: () => void): Unsubscribe;
    ackCloseConfirm(): void;
    /** Closes the window for good. Save before. */
    confirmClose(): void;
    cancelClose(): void;
    /** The system is ending the host, which waits a few seconds for the page to save and say so. */
    onSaveRequest(listener: () => void): Unsubscribe;
    ackSaveRequest(): void;
    /** The close button of the page's own title bar. */
    closeWindow(): void;
    minimizeWindow(): Promise<HostResult>;
    /** Maximises, or restores a maximised window. */
    maximizeWindow(): Promise<HostResult & { isMaximized?: boolean }>;
    isWindowMaximized(): Promise<HostResult & { isMaximized: boolean }>;
    /** Also reaches other screens, and places beyond their edges, where the page's own `moveTo` doesn't lead. */
    'frame.setBounds'(bounds: FrameBounds): void;
    /** A plain browser window for web pages. Answers once the page has loaded. */
    openInAppBrowser(address: string, title?: string): Promise<HostResult>;

    /** A line in the host's log. */
    logError(line: { level?: LogLevel; source?: string; message?: string }): void;
    /** A step of the user that may explain a later crash. */
    recordBreadcrumb(step: { kind: string; detail?: string }): void;
    requestMemSnapshot(): void;
    getGpuStatus(): Promise<{ softwareRender: boolean; gpuCompositing: string }>;
    /** The page's first frame is drawn. */
    notifyRendererAlive(): void;

    onAppUndo(listener: () => void): Unsubscribe;
    onAppRedo(listener: () => void): Unsubscribe;
    /** The machine slept or was locked; `event` names what happened. */
    onPowerGap(listener: (event: string) => void): Unsubscribe;
  }
}
