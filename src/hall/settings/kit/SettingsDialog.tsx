import { Button, Modal } from 'antd';
import type { ReactNode } from 'react';
import { useFocusReturn } from '../../../base/Utils/useFocusReturn';
import { HallTopTypeEditorTitle } from './HallTopTypeEditorTitle';
import './settingsDialog.css';

export interface SettingsDialogProps {
  title: string;
  /** Stands before the title. */
  back?: ReactNode;
  saving?: boolean;
  canSave: boolean;
  okText?: string;
  cancelText?: string;
  /** Without it the dialog has one button. */
  onSave?: () => void;
  onCancel: () => void;
  children: ReactNode;
}

/**
 * The dialog of the settings' editors, there for as long as it is drawn: only its buttons and Escape close it, and
 * never while it saves.
 */
export function SettingsDialog(props: SettingsDialogProps) {
  const { title, back, saving = false, canSave, okText = '确定', cancelText = '取消' } = props;
  useFocusReturn();
  const cancel = () => {
    if (!saving) props.onCancel();
  };
  return (
    <Modal
      open
      className="zr-hall-settings-dialog"
      width={376}
      centered
      closable={false}
      mask={{ closable: false }}
      title={
        <>
          {back}
          <HallTopTypeEditorTitle>{title}</HallTopTypeEditorTitle>
        </>
      }
      footer={
        <>
          <Button disabled={saving} onClick={cancel}>
            {cancelText}
          </Button>
          {props.onSave && (
            <Button type="primary" disabled={saving || !canSave} onClick={props.onSave}>
              {saving ? '保存中…' : okText}
            </Button>
          )}
        </>
      }
      onCancel={cancel}
    >
      {props.children}
    </Modal>
  );
}
