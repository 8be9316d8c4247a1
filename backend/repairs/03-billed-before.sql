select wf.once('03-billed-before', 'select wf.take_up_billing()');
