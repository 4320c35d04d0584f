import { Check, X } from 'lucide-react';
import './PasswordRuleRow.css';

/** One rule for the new password, and whether what was typed keeps it. */
export function PasswordRuleRow({ passed, text }: { passed: boolean; text: string }) {
  return (
    <li className="password-rule" data-passed={passed}>
      {passed ? <Check size={14} /> : <X size={14} />}
      {text}
    </li>
  );
}
