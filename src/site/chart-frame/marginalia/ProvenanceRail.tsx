import './marginalia.css';
import { MARGINALIA_WORDS } from './marginalia-words.ts';

/** How current the chart in view is. */
export interface ProvenanceReport {
  title: string;
  spoken: string;
  currencyLine: string;
  qualifier: string | null;
  unknownLine: string | null;
  scopeLine: string;
}

export const issuingOfficeText = (office: string | undefined): string =>
  office?.trim().toUpperCase() || MARGINALIA_WORDS.officeUnknown;

export function ProvenanceRail({ office, report }: { office?: string; report: ProvenanceReport }) {
  const officeText = issuingOfficeText(office);
  return (
    <div className="mirl-provenance" data-testid="chart.provenanceRail">
      <div
        role="note"
        aria-label={MARGINALIA_WORDS.issuedBy(officeText)}
        data-testid="chart.provenanceAttribution"
      >
        <p aria-hidden="true" className="mirl-provenance-label">
          {MARGINALIA_WORDS.officeLabel}
        </p>
        <p aria-hidden="true">{officeText}</p>
      </div>
      <hr />
      <p className="mirl-provenance-label">{report.title}</p>
      <p role="note" aria-label={report.spoken} data-testid="chart.provenanceCurrency">
        {report.currencyLine}
      </p>
      {report.qualifier !== null && (
        <p className="mirl-provenance-qualifier" data-testid="chart.provenanceQualifier">
          {report.qualifier}
        </p>
      )}
      {report.unknownLine !== null && (
        <p data-testid="chart.provenanceUnknown">{report.unknownLine}</p>
      )}
      <p data-testid="chart.provenanceScope">{report.scopeLine}</p>
    </div>
  );
}
