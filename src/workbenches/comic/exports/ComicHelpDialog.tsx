import { Modal } from '@/kit/overlays/Modal';
import styles from './help.module.css';

const features = [
  ['短篇模式：', '适合创作单个完整故事，自动生成分镜和提示词'],
  ['长篇模式：', '支持多章节管理，适合连载创作，逐章编辑与生成'],
  ['自动保存：', '故事内容随输入自动保存，防止数据丢失'],
  ['参考图：', '上传角色、场景、道具参考图提升生成质量'],
] as const;

const questions = [
  ['Q: 如何提高生成质量？', 'A: 提供详细的故事描述，上传参考图，选择合适的画面风格'],
  ['Q: 生成失败怎么办？', 'A: 确认已登录Parlo账号（Key 自动开通），确保网络连接正常；详情可查任务日志'],
] as const;

export const ComicHelpDialog = ({ onClose }: { onClose(): void }) => (
  <Modal open scrimClosable width={520} title="使用帮助" onClose={onClose}>
    <div className={styles.help}>
      <h3>功能说明</h3>
      {features.map(([name, text]) => (
        <p key={name}>
          <strong>{name}</strong>
          {text}
        </p>
      ))}
      <h3>常见问题</h3>
      {questions.map(([question, answer]) => (
        <p key={question}>
          <strong>{question}</strong>
          <br />
          {answer}
        </p>
      ))}
    </div>
  </Modal>
);
