import { type ReactNode, useRef } from 'react';
import { IconClick } from '../Form/IconClick';

interface FilePickerProps {
  icon: ReactNode;
  title: string;
  /** MIME types, such as "image/*"; any file when absent. */
  accept?: string;
  onPick: (file: File) => void;
}

/** A tool that opens the system's file chooser. */
export function FilePicker({ icon, title, accept, onPick }: FilePickerProps) {
  const input = useRef<HTMLInputElement>(null);
  const pick = () => {
    if (!input.current) return;
    // So that the same file can be chosen again.
    input.current.value = '';
    input.current.click();
  };
  return (
    <>
      <IconClick icon={icon} title={title} onClick={pick} />
      <input
        ref={input}
        type="file"
        accept={accept}
        aria-label={title}
        hidden
        onChange={({ target: { files } }) => files?.[0] && onPick(files[0])}
      />
    </>
  );
}
