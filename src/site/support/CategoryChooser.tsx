import { Button } from '../ui/Button.tsx';
import styles from './ReportForm.module.css';
import { REPORT_CATEGORIES, type ReportCategory } from './support-report.ts';
import { CATEGORY_WORDS, REPORT_COPY } from './support-words.ts';

export function CategoryChooser({
  chosen,
  onChoose,
}: {
  chosen: ReportCategory;
  onChoose: (category: ReportCategory) => void;
}) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset's legend would be drawn
    <div role="group" aria-label={REPORT_COPY.title} className={styles.categories}>
      {REPORT_CATEGORIES.map((category) => (
        <Button
          key={category}
          look={category === chosen ? 'filled' : 'outline'}
          aria-pressed={category === chosen}
          data-testid={`report.category.${category}`}
          onClick={() => onChoose(category)}
        >
          {CATEGORY_WORDS[category].label}
        </Button>
      ))}
    </div>
  );
}
