select wf.once('08-agreements', 'select wf.count_billing()');
