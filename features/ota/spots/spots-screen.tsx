/*
 * Holds the state that the spot form and the on-air list share, and shows one of the two at a
 * time. News from the conversations seeds the form, and the form's program in turn decides which
 * gateway's page is shown and which list is read. Sending goes through one object handed to both
 * views.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { ChipChoice, makeStyles, Segmented } from '../../../ui';
import { BotPage } from '../../services/bots/bot-screen';
import { ServiceLinks } from '../../services/service-intro';
import { withProgram } from './spot-form';
import { SpotFormView } from './spot-form-view';
import { SpotListView } from './spot-list-view';
import { SPOT_PROGRAMS, serviceFor } from './spotting';
import { type AirQuestion, useSpotForm, useSpotNews, useSpotSending } from './use-spots';

const PROGRAMS = SPOT_PROGRAMS.map(({ id, label }) => ({ value: id, label }));

/** Tells hunters that the station is on the air from a park or a summit, and who else is, through two gateways. */
export function SpotsScreen() {
  const styles = useStyles();
  const t = useT();
  const news = useSpotNews();
  // Form, question and sending live above the view switch, because the view that is switched away
  // from is unmounted and would lose them.
  const [form, setForm] = useSpotForm(news);
  const sending = useSpotSending();
  const [view, setView] = useState<'spot' | 'air'>('spot');
  const [question, setQuestion] = useState<AirQuestion>({ mode: '', count: '3' });
  // Built once and passed to whichever view is open, so a program picked in the list is also the
  // one the form will spot.
  const programs = (
    <ChipChoice
      label={t('spots.title')}
      value={form.program}
      options={PROGRAMS}
      onChange={(program) => {
        // A problem reported for the former program would make no sense beside the new one, so it
        // is cleared along with the change.
        setForm(withProgram(form, program));
        sending.setSpotProblem(null);
      }}
    />
  );
  // Choosing SOTA moves the page to aprs2sota and the other programs to apspot, so the manifest
  // given to the children can change while the form stays.
  return (
    <BotPage
      service={serviceFor(form.program)}
      title={t('spots.title')}
      subtitle="POTA · SOTA · WWFF · SiOTA"
      missing={t('spots.missingManifest')}
      notesInTip
    >
      {(manifest) => (
        <>
          <View style={styles.views}>
            <Segmented
              fill
              label={t('spots.title')}
              value={view}
              options={[
                { value: 'spot', label: t('spots.spotHeading') },
                { value: 'air', label: t('spots.onAirHeading') },
              ]}
              onChange={setView}
            />
          </View>
          {view === 'spot' ? (
            <SpotFormView news={news} form={form} onChange={setForm} sending={sending} programs={programs} />
          ) : (
            <SpotListView
              manifest={manifest}
              news={news}
              program={form.program}
              question={question}
              onChange={setQuestion}
              sending={sending}
              programs={programs}
            />
          )}
          <ServiceLinks manifest={manifest} />
          <Text style={styles.note}>{t('spots.notAffiliated')}</Text>
        </>
      )}
    </BotPage>
  );
}

const useStyles = makeStyles(({ type }) => ({
  views: { marginHorizontal: 14, marginTop: 10, marginBottom: 12 },
  note: { ...type.caption, marginHorizontal: 20, marginTop: 12 },
}));
