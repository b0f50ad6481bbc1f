import { AudioLines, Blocks, Image, PenLine, Upload, Video } from 'lucide-react';
import { nodeKindFacts } from '@/canvas/model/nodeKinds';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import type { NodeBodyKind, NodeView } from '../registry/records';
import styles from './body.module.css';
import { mediaKindOf } from './bodyRules';
import { Notice } from './placeholders';

const configLooks = {
  image: { Icon: Image, title: '图片节点' },
  video: { Icon: Video, title: '视频节点' },
  audio: { Icon: AudioLines, title: '音频节点' },
};

/** A node that holds only a prompt and parameters. */
export function ConfigCard({ node: { data, actions, lodActive } }: { node: NodeView }) {
  const kind = mediaKindOf(data);
  if (lodActive) return <Notice {...configLooks[kind]} />;
  return (
    <Notice {...configLooks[kind]} hint={'选中节点，在下方工作台配置后运行，\n也可以点击上传'}>
      <Button
        variant="secondary"
        size="sm"
        iconLeft={<Upload />}
        onClick={() => actions.handleFileUploadClick(`${kind}/*`)}
      >
        上传
      </Button>
      {kind === 'image' && (
        <Button variant="secondary" size="sm" iconLeft={<PenLine />} onClick={actions.handleSketch}>
          绘制草图
        </Button>
      )}
    </Notice>
  );
}

export function UploadButton({ node }: { node: NodeView }) {
  return (
    <IconButton
      size="sm"
      label="上传文件"
      title="上传图片、视频或音频到此节点"
      className={`nodrag ${styles.upload}`}
      onClick={() => node.actions.handleFileUploadClick()}
    >
      <Upload />
    </IconButton>
  );
}

/** A project may come from a version that has more workbenches than this one. */
export function UnavailableKindCard({ kind }: { kind: NodeBodyKind }) {
  const title = kind === 'depthVideo' ? '深度视频节点' : nodeKindFacts({ nodeKind: kind })?.noun;
  return <Notice Icon={Blocks} title={title ?? '节点'} hint="当前版本无法显示此节点，内容已原样保留" />;
}
