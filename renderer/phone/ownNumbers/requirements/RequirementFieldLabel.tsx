/*
 * Heads a requirement field with its name, its description and, where there is a translation, a
 * button that unfolds the original wording. The field's own data decides which of these appear.
 * The one piece of state is whether the original is unfolded, and it starts folded again whenever
 * the component is mounted anew.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../../core/ui';
import type { RequirementField } from '../../api';

interface RequirementFieldLabelProps {
  field: RequirementField;
  /** For a field that has no name of its own. */
  fallbackName: string;
}

/** What is asked for, in the person's language and, if they like, as the authorities word it. */
export function RequirementFieldLabel({ field, fallbackName }: RequirementFieldLabelProps) {
  const { t } = useTranslation();
  const [isOriginalShown, setIsOriginalShown] = useState(false);
  const { name, description, translated, original } = field;
  // The button needs a translation and an original name or description; an original with an
  // example alone doesn't bring it. An untranslated field makes this falsy and gets the hint below
  // instead, so the hint and the button never stand together.
  const hasOriginal = translated && Boolean(original?.name || original?.description);
  return (
    <>
      <h3 dir="auto">{name ?? fallbackName}</h3>
      {description && (
        <p className="requirement-description" dir="auto">
          {description}
        </p>
      )}
      {!translated && <p className="requirement-hint">{t('phoneNumbers.req.notTranslatedYet')}</p>}
      {hasOriginal && (
        <Button
          variant="link"
          size="sm"
          aria-expanded={isOriginalShown}
          onClick={() => setIsOriginalShown(!isOriginalShown)}
        >
          {t(`phoneNumbers.req.${isOriginalShown ? 'hideOriginal' : 'seeOriginal'}`)}
        </Button>
      )}
      {hasOriginal && isOriginalShown && (
        <div className="requirement-original" lang="en" dir="ltr">
          {[original?.name, original?.description, original?.example].map(
            (text) => text && <p key={text}>{text}</p>,
          )}
        </div>
      )}
    </>
  );
}
