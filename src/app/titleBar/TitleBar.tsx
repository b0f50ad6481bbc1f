import { Copy, Info, ShieldCheck } from 'lucide-react';
import { BrandMark } from '@/kit/BrandMark';
import { zLayers } from '@/kit/zLayers';
import { platformHost } from '@/platform/platformHost';
import { BarButton } from './BarButton';
import { ProjectName } from './ProjectName';
import { SaveBadge, type SaveStatus } from './SaveBadge';
import { WindowControls } from './WindowControls';
import { dragWindow, toggleMaximized } from './windowDrag';
import './titleBar.css';

/** Whether the maker may look at the open project's material, as the user has decided. */
export interface AssetsAuthorization {
  available: boolean;
  state: 'unknown' | 'authorized' | 'unauthorized';
  requestAuthorize: () => void;
}

export interface TitleBarProps {
  /** Given only while a project is open; may be empty. */
  projectName?: string;
  saveStatus?: SaveStatus;
  onSaveBadgeClick?: () => void;
  /** The project's id in the whole system. */
  systemId?: string;
  onCopySystemId?: () => void;
  onOpenOriginality?: () => void;
  onRenameProject?: (name: string) => void;
  originalityPctText?: string;
  assetsAuth?: AssetsAuthorization;
}

export function TitleBar({ projectName, saveStatus, onSaveBadgeClick, ...project }: TitleBarProps) {
  const isProjectOpen = projectName !== undefined;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: windows are moved and resized by the system's own keys.
    <header
      className={platformHost.shell.platform === 'darwin' ? 'tb-bar tb-mac' : 'tb-bar'}
      style={{ zIndex: zLayers.CHROME }}
      onPointerDown={dragWindow}
      onDoubleClick={toggleMaximized}
    >
      <BrandMark size={18} />
      <span className="tb-product">Tavrel</span>
      {isProjectOpen && (
        <>
          <span className="tb-separator">·</span>
          <ProjectArea name={projectName} {...project} />
        </>
      )}
      <span className="tb-space" />
      {saveStatus && <SaveBadge status={saveStatus} onClick={onSaveBadgeClick} />}
      <WindowControls closeMode={isProjectOpen ? 'confirm' : 'direct'} />
    </header>
  );
}

type ProjectAreaProps = { name: string } & Pick<
  TitleBarProps,
  | 'systemId'
  | 'onCopySystemId'
  | 'onOpenOriginality'
  | 'onRenameProject'
  | 'originalityPctText'
  | 'assetsAuth'
>;

function ProjectArea({
  name,
  systemId,
  onCopySystemId,
  onOpenOriginality,
  onRenameProject,
  originalityPctText,
  assetsAuth,
}: ProjectAreaProps) {
  const isChip = onOpenOriginality || onRenameProject;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps double clicks from the bar.
    <span className="tb-project" onDoubleClick={event => event.stopPropagation()}>
      <span className={isChip ? 'tb-chip' : undefined} title={name || '未命名项目'}>
        <ProjectName name={name} onRename={onRenameProject} />
        {onOpenOriginality && (
          <BarButton label="查看项目信息与原创度" onClick={onOpenOriginality}>
            <Info size={12} aria-hidden />
            {originalityPctText && `原创 ${originalityPctText}`}
          </BarButton>
        )}
      </span>
      {systemId && (
        <BarButton label="复制项目 ID" onClick={onCopySystemId}>
          <Copy size={12} aria-hidden />
        </BarButton>
      )}
      {systemId && assetsAuth?.available && <AuthorizationMark {...assetsAuth} />}
    </span>
  );
}

function AuthorizationMark({ state, requestAuthorize }: AssetsAuthorization) {
  if (state === 'unknown') return null;
  if (state === 'authorized') {
    return (
      <span className="tb-authorized" title="本项目已授权平台调取素材">
        <ShieldCheck size={12} aria-hidden />
        已授权
      </span>
    );
  }
  return (
    <button
      type="button"
      className="tb-action"
      title="授权平台调取本项目的节点内容与素材"
      onClick={requestAuthorize}
    >
      素材授权
    </button>
  );
}
