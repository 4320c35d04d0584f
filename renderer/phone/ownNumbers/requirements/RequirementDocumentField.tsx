import { Check, Upload } from 'lucide-react';
import { type ChangeEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { latestOnly } from '../../../core/answers';
import { Button, Spinner } from '../../../core/ui';
import { type PhoneErrorCode, PhoneErrorText, usePhoneNumbersApi } from '../../api';
import { checkDocumentFile, DOCUMENT_TYPES, type DocumentProblem } from './checkDocumentFile';
import type { RequirementInputProps } from './RequirementTextField';
import { isRequirementAnswered } from './requirementRules';

interface RequirementDocumentFieldProps extends RequirementInputProps {
  onUploading?: (isUploading: boolean) => void;
}

/** Sends a document as soon as it is chosen; the answer is only the id that it got. */
export function RequirementDocumentField(props: RequirementDocumentFieldProps) {
  const { t } = useTranslation();
  const api = usePhoneNumbersApi();
  const { field, answer, onChange, onUploading } = props;
  const [isUploading, setIsUploading] = useState(false);
  const [problem, setProblem] = useState<DocumentProblem | null>(null);
  const [error, setError] = useState<PhoneErrorCode | null>(null);
  const [uploads] = useState(latestOnly);
  const chooser = useRef<HTMLInputElement>(null);
  useEffect(() => uploads.cancel, [uploads]);

  async function take({ currentTarget }: ChangeEvent<HTMLInputElement>): Promise<void> {
    const file = currentTarget.files?.[0];
    // The same file can be chosen again.
    currentTarget.value = '';
    if (!file) return;
    const found = checkDocumentFile(file);
    setError(null);
    setProblem(found);
    if (found) return;
    setIsUploading(true);
    onUploading?.(true);
    onChange(null);
    const upload = await uploads.run(() => api.uploadDocument(file, file.name));
    if (!upload.current) return;
    setIsUploading(false);
    onUploading?.(false);
    if (upload.value.ok) onChange({ document_id: upload.value.data.documentId });
    else setError(upload.value.error);
  }

  const { maxAgeDays } = field;
  const isUploaded = !isUploading && isRequirementAnswered(field, answer);
  return (
    <>
      <ul className="requirement-hints">
        <li>{t('phoneNumbers.req.doc.whole')}</li>
        <li>{t('phoneNumbers.req.doc.noScreenshots')}</li>
        {maxAgeDays !== null && <li>{t('phoneNumbers.req.doc.recent', { count: maxAgeDays })}</li>}
        <li>{t('phoneNumbers.req.doc.formats')}</li>
      </ul>
      <div className="requirement-document">
        <input
          ref={chooser}
          type="file"
          accept={DOCUMENT_TYPES.join()}
          autoComplete="off"
          hidden
          disabled={isUploading}
          onChange={take}
        />
        <Button variant="outline" disabled={isUploading} onClick={() => chooser.current?.click()}>
          {isUploading ? <Spinner label="" /> : <Upload size={16} />}
          {t(`phoneNumbers.req.doc.${isUploading ? 'uploading' : 'choose'}`)}
        </Button>
        {isUploaded && (
          <span className="requirement-uploaded" role="status">
            <Check size={16} />
            {t('phoneNumbers.req.doc.uploaded')}
          </span>
        )}
      </div>
      {problem && (
        <p className="phone-error" role="alert">
          {t(`phoneNumbers.req.doc.problem.${problem}`)}
        </p>
      )}
      <PhoneErrorText code={error} />
    </>
  );
}
