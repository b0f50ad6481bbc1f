import { ChevronDown, ChevronRight, Database, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Switch } from '@/kit/controls/Switch';
import { TextField } from '@/kit/controls/TextField';
import { useFlash } from '@/kit/useFlash';
import { readUnmoderatedModels } from '@/models/ark/moderation';
import type { OverseasTosConfig } from '@/models/ark/overseasStorage';
import { Note, Section } from '../pieces';
import styles from '../settings.module.css';
import type { ArkSettings } from './useArkSettings';

export function OverseasStorage({
  tos,
  handleVolcengineTosFieldChange,
  handleSaveVolcengineTos,
}: ArkSettings) {
  const [isOpen, setOpen] = useState(false);
  const [saved, markSaved] = useFlash(1500);
  const field = (name: keyof OverseasTosConfig, label: string) => (
    <TextField
      className={styles.mono}
      type={name === 'accessKeySecret' ? 'password' : 'text'}
      aria-label={label}
      placeholder={label}
      value={tos[name]}
      onChange={value => handleVolcengineTosFieldChange(name, value)}
    />
  );
  function save() {
    handleSaveVolcengineTos();
    markSaved();
  }
  return (
    <Section>
      <button
        type="button"
        className={`cx-row ${styles.fold}`}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Database aria-hidden />
        海外 TOS 对象存储（海外域名必配）
        {isOpen ? <ChevronDown aria-hidden /> : <ChevronRight aria-hidden />}
      </button>
      {isOpen && (
        <>
          {field('accessKeyId', 'Access Key ID')}
          {field('accessKeySecret', 'Access Key Secret')}
          <div className={styles.pair}>
            {field('bucket', 'Bucket')}
            {field('region', 'Region（如 ap-southeast-1）')}
          </div>
          {field('endpoint', 'Endpoint（如 tos-ap-southeast-1.bytepluses.com）')}
          <div className={styles.pair}>
            {field('portraitGroupId', '虚拟人像资产组 ID（如 group-...）')}
            {field('projectName', '方舟项目名 ProjectName（缺省 default）')}
          </div>
          <Note>
            海外域名下参考素材先上传该 TOS 桶（公共读）再提交；资产组 ID 用于「含人脸」素材送审，不用可留空。
            <b>填写即自动保存</b>，也可点下方按钮手动确认。
          </Note>
          <Button variant="secondary" onClick={save}>
            {saved ? '已保存 ✓' : '保存存储配置'}
          </Button>
        </>
      )}
    </Section>
  );
}

export function ContentModeration({ moderation, handleModerationChange }: ArkSettings) {
  const models = [...readUnmoderatedModels()];
  const title = (
    <>
      <ShieldCheck aria-hidden />
      内容审核
      <span className={`${styles.note} ${styles.end}`}>
        {moderation.isOn ? '已开启（标准模型）' : '已关闭（无审核接入点）'}
      </span>
      <Switch ariaLabel="切换内容审核" checked={moderation.isOn} onChange={handleModerationChange} />
    </>
  );
  return (
    <Section title={title}>
      <Note>
        仅海外域名生效，<b>默认开启</b>
        。关闭需先通过上方「一键导入配置」导入无审核模型映射；关闭后视频/图片按映射改走无审核接入点（
        <code>ep-*</code>，需自行确保合规），文本模型不受影响。
      </Note>
      {models.length === 0 && <Note>尚未导入无审核模型映射。</Note>}
      {models.map(([model, endpoint]) => (
        <Note key={model}>
          <code>{model}</code> → <code>{endpoint}</code>
        </Note>
      ))}
      {moderation.error && <p className={`${styles.note} ${styles.danger}`}>{moderation.error}</p>}
    </Section>
  );
}
