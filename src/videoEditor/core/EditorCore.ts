import { registerEffects } from '../effects/effectRegistry';
import { registerGraphics } from '../graphics/graphicRegistry';
import { registerMasks } from '../masks/maskRegistry';
import { registerTransitions } from '../timeline/transitions/transitionRegistry';
import { registerEditorDiagnostics } from './diagnostics';
import { dropEmptyTracks } from './emptyTracks';
import { editorInstance } from './instance';
import { AudioManager } from './managers/AudioManager';
import { ClipboardManager } from './managers/ClipboardManager';
import { CommandManager } from './managers/CommandManager';
import { DiagnosticsManager } from './managers/DiagnosticsManager';
import { EditorProjectManager } from './managers/EditorProjectManager';
import { MediaManager } from './managers/MediaManager';
import { PlaybackManager } from './managers/PlaybackManager';
import { RendererManager } from './managers/RendererManager';
import { SaveManager } from './managers/SaveManager';
import { ScenesManager } from './managers/ScenesManager';
import { SelectionManager } from './managers/SelectionManager';
import { TimelineManager } from './managers/TimelineManager';

/** The state of the editor's page, one manager for each slice. It lives as long as the page. */
export class EditorCore {
  // In its constructor, a manager may use only those that stand before it.
  readonly command: CommandManager = new CommandManager(this);
  readonly timeline: TimelineManager = new TimelineManager(this);
  readonly playback: PlaybackManager = new PlaybackManager(this);
  readonly scenes: ScenesManager = new ScenesManager(this);
  readonly project: EditorProjectManager = new EditorProjectManager(this);
  readonly media: MediaManager = new MediaManager(this);
  readonly renderer: RendererManager = new RendererManager(this);
  readonly save: SaveManager = new SaveManager({ editor: this });
  readonly audio: AudioManager = new AudioManager(this);
  readonly selection: SelectionManager = new SelectionManager();
  readonly clipboard: ClipboardManager = new ClipboardManager(this);
  readonly diagnostics: DiagnosticsManager = new DiagnosticsManager(this);

  private constructor() {
    registerEffects();
    registerGraphics();
    registerMasks();
    registerTransitions();

    registerEditorDiagnostics({ diagnostics: this.diagnostics });

    this.command.registerReactor(() => this.timeline.changeTracks(dropEmptyTracks));

    this.playback.bindTimelineScope();

    this.save.start();
  }

  static getInstance(): EditorCore {
    editorInstance.current ??= new EditorCore();
    return editorInstance.current;
  }

  /** The next `getInstance` builds a new core. The old managers aren't stopped. */
  static reset(): void {
    editorInstance.current = null;
  }
}
